// What the numbers mean by which discs, recorders and their errors are known. Logs have shown these texts
// from the beginning.
#pragma once

#include <QString>

#include "Utils/Exceptions.h"

namespace Tarvo {

QString MediaStateToString(int state);
QString GetMediaTypeString(int type);
QString FormatDataWriteActionToString(int action);  // empty when there is none
QString GetIMAPIErrorString(quint32 code);

// A recorder, or the disc in it, refuses something.
class EDiscError : public EException {
 public:
  enum TCode : quint32 {
    Cancelled = 0xC0AA0002,
    NotVerified = 0xC0AA0007,
    NoMedia = 0xC0AA0202,
    Locked = 0xC0AA0210,
    WriteFailed = 0xC0AA0301,
    TooLarge = 0xC0AA0404,
    NotBlank = 0xC0AA0405,
    NotSupported = 0xC0AA0406,
    NotErasable = 0x80AA0904,
    EraseFailed = 0x80AA0905
  };
  explicit EDiscError(TCode code) : EException(GetIMAPIErrorString(code)) {}
};

}  // namespace Tarvo
