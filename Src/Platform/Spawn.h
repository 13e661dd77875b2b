// How the system starts a program. RunningProgram.h is what the engine uses.
#pragma once

#include <vector>

#include <sys/types.h>

#include "Platform/RunningProgram.h"

namespace Tarvo::Platform {

// The files that a program finds open: the one at index n is its file n.
using TProgramFiles = std::vector<TDescriptor>;

// A copy for a program, with a number that no program's own file has.
TDescriptor CopyForProgram(int file);
TDescriptor OpenNothing();

// The start of a .NET assembly, which the system does not run by itself; none for any other program, and
// where there is no Mono.
std::optional<TProgramStart> StartWithMono(const TProgramStart& start);

// Why a script cannot run as another user, whose shell would run some of its lines. Empty where it can, or
// where only the login shows it.
QString FindScriptFault(const TProgramStart& start);

// The command by which a shell runs a script for both systems whose lines end with CR LF: it would take each
// CR for a letter. Empty for any other program, and for a name without a path.
QString GetCommandWithoutCRs(const TProgramStart& start, const QString& path);

// Without an error, the program has started.
TStartError Spawn(const TProgramStart& start, const TProgramFiles& files, pid_t& id);

}  // namespace Tarvo::Platform
