#include "Utils/ForHosts/ReturnCodes.h"

namespace Tarvo {

QString ReturnCodeToText(qint32 code) {
  static constexpr struct {
    qint32 Code;
    const char* Text;
  } Codes[] = {{0, "OK"},
               {1, "BUILDFAILED"},
               {2, "INVALIDARGS"},
               {3, "FILENOTFOUND"},
               {4, "EXPECTEDLOGFILE"},
               {5, "LOGFILEPROBLEM"},
               {6, "INVALIDPROJECT"},
               {7, "PROJTHREADEXCEPTION"},
               {8, "RUNABORTED"},
               {9, "PROJECTLOADERROR"},
               {10, "INITERROR"},
               {11, "VALIDATIONERROR"},
               {12, "PACKAGEERROR"},
               {13, "REQUIREDPACKAGENOTLOADED"},
               {14, "ERRORSETTINGVARIABLE"},
               {15, "UNHANDLEDEXCEPTION"},
               {16, "PARAMFILEMISSING"},
               {17, "PARAMFILEERROR"},
               {21, "PROJECTINFOREADONLY"},
               {23, "EMPTYMAINACTIONLIST"},
               {25, "NOMSXML"},
               {9999, "TERMINATED"}};
  for (const auto& known : Codes)
    if (known.Code == code) return QString::fromLatin1(known.Text);
  return QStringLiteral("Unknown Error Code");
}

}  // namespace Tarvo
