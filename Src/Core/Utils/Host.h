// What a host can hook into, and the reports that it gets from the depths of the engine.
#pragma once

#include <functional>

#include <QString>

namespace Tarvo {

// Hosts set their hooks before they start runs. Setting one replaces the one before.
using TErrorReportingProcedure = void (*)(const QString& text);
void AssignGlobalErrorReportingProcedure(TErrorReportingProcedure procedure);
void RemoveGlobalErrorReportingProcedure(TErrorReportingProcedure procedure);  // only if it is that one

// An error that no caller waits for. Raises it when the host has no procedure.
void ReportGlobalError(const QString& text);

// Runs what a destructor still has to do. Its error goes to the host's procedure, or to the standard error
// output when there is none.
void RunInDestructor(const std::function<void()>& work) noexcept;

// The three flags are passed on to the host's function, which gives them their meaning.
using TStackTraceProc = QString (*)(bool, bool, bool);
void AssignStackTraceProc(TStackTraceProc procedure);
QString GetStackTrace(bool first = false, bool second = false, bool third = false);  // empty without one

// Puts the text in front of the report file in the temporary folder. Raises only when there is no such
// folder.
void WriteBugReportFile(const QString& text);

// "{8-4-4-4-12}" in upper-case hexadecimal digits.
QString NewGUIDString();

}  // namespace Tarvo
