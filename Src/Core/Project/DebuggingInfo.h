#pragma once

#include <QString>

#include "Actions/BreakPoint.h"

namespace Tarvo {

// The breakpoints of a project, in a file beside the project's:
//
//   <project>
//     <breakpoints>
//       <breakpoint>
//         <actionid>{...}</actionid> <enabled>-1</enabled>
//         <condition>Count &amp;gt; 3</condition> <language>JavaScript</language> <passcount>0</passcount>
//       </breakpoint>
//     </breakpoints>
//   </project>
//
// One thread uses it.
class TProjectDebuggingInfo {
 public:
  void SetProjectFilename(const QString& fileName);
  bool GetModified() const { return FModified; }
  void Load();
  void Save();

  const TActionBreakPointList& GetBreakpoints() const { return FBreakPoints; }
  void SetBreakpoints(TActionBreakPointList breakPoints);

 private:
  QString FProject, FFileName;
  TActionBreakPointList FBreakPoints;
  bool FModified = false;
};

}  // namespace Tarvo
