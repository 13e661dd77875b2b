// Enumerations that many folders share.
#pragma once

#include "Utils/Enums.h"

namespace Tarvo {

// pfInvalid is 0, so a value-initialised version is invalid, and or1 to or5 compare in rising
// order.
enum class TProjectFileVersion { pfInvalid, or1, or2, or3, or4, or5 };

enum class TSteppingMode { None, SteppingInto, SteppingOver };

enum class TSteppingCommand { Run, StepOver, StepInto, Pause, Stop, TerminateAction, SkipPauseInterval };

// The first enumerator is 0, so a state that is merely zeroed reads as asInteruptStopping and not
// as asStopped. Give it a value explicitly.
enum class TTargetState {
  asInteruptStopping,
  asInteruptStopped,
  asStopped,
  asStopping,
  asPausing,
  asPaused,
  asStepping,
  asRunning
};

enum class TExportFormat { efXML, efHTML, efText };
// Unset is the last value and not the zero one: a value-initialised theme is Dark.
enum class TLogExportHtmlTheme { Dark, Light, Unset };
enum class TLogExportHTMLStyle { Flat, Tree, Custom };

// Single options, combined in a TKQLogExportOptions. One inserted in the middle renumbers those
// behind it.
enum class TKQLogExportOption {
  eoErrorActionsOnly,
  eoIncludeHiddedActions,
  eoIncludeActionOutput,
  eoIncludeActionType,
  eoIncludeActionStartTime,
  eoIncludeActionEndTime,
  eoIncludeActionRunTime,
  eoIncludeXMLRoot,
  eoIncludeSummary,
  eoIncludeHeading,
  eoExportFromRoot,
  eoExportFromTarget,
  eoIncludeLineNumbers,
  eoIncludeSearch
};
using TKQLogExportOptions = TSet<TKQLogExportOption>;

enum class TVariableType { btVariant, btString, btInteger, btDouble, btDateTime, btBoolean, btPassword };
using TVariableTypes = TSet<TVariableType>;

class TVariableTypeHelper {
 public:
  static QString Name(TVariableType type);  // "String" for btString
};

}  // namespace Tarvo
