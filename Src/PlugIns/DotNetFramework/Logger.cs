// Loggers for MSBuild. What happens is written line by line, each with a tag by which the action knows it.
using System;
using Microsoft.Build.Framework;
using Microsoft.Build.Utilities;

public class KelquinLogger : Logger {
  const int Message = 10, Warning = 11, Error = 12, ProjectStarted = 13, Succeeded = 16, Failed = 17;

  static void Write(int tag, string text) {
    foreach (string line in (text ?? "").Split('\n')) {
      Console.WriteLine("|{0:00}|{1}", tag, line.TrimEnd('\r'));
      if (tag == Warning || tag == Error) tag = Message;  // the further lines of one
    }
  }

  // Such as "Main.cs(12): CS1002: ".
  static string Origin(string file, int line, string code) {
    string place = string.IsNullOrEmpty(file) ? "" : line > 0 ? file + "(" + line + "): " : file + ": ";
    return string.IsNullOrEmpty(code) ? place : place + code + ": ";
  }

  bool IsShown(MessageImportance importance) {
    return importance == MessageImportance.High     ? IsVerbosityAtLeast(LoggerVerbosity.Minimal)
           : importance == MessageImportance.Normal ? IsVerbosityAtLeast(LoggerVerbosity.Normal)
                                                    : IsVerbosityAtLeast(LoggerVerbosity.Detailed);
  }

  // Mono's tool does not tell its loggers the verbosity.
  void ReadVerbosity() {
    foreach (string argument in Environment.GetCommandLineArgs())
      if (argument.StartsWith("/v:"))
        Verbosity = (LoggerVerbosity)Enum.Parse(typeof(LoggerVerbosity), argument.Substring(3), true);
  }

  public override void Initialize(IEventSource source) {
    ReadVerbosity();
    source.ProjectStarted += (sender, e) => Write(ProjectStarted, e.ProjectFile + " " + e.TargetNames);
    source.ProjectFinished += (sender, e) => Write(e.Succeeded ? Succeeded : Failed, "");
    source.WarningRaised += (sender, e) => Write(Warning, Origin(e.File, e.LineNumber, e.Code) + e.Message);
    source.ErrorRaised += (sender, e) => Write(Error, Origin(e.File, e.LineNumber, e.Code) + e.Message);
    source.MessageRaised += (sender, e) => {
      if (IsShown(e.Importance)) Write(Message, e.Message);
    };
  }
}

public class NullLogger : Logger {
  public override void Initialize(IEventSource source) {}
}
