#pragma once

#include "Serialization/Common.h"
#include "Utils/StringList.h"

namespace Tarvo {

// Keeps all that is reported on its thread while it lives. What the host refuses is raised at the end, so
// that people hear of everything at once.
class TOmissionRecord {
 public:
  TOmissionRecord();
  ~TOmissionRecord();

  const TStringList& GetMessages() const { return FMessages; }
  void RaiseRefused() const;

 private:
  friend void ReportOmission(const TOmission& omission);

  TOmissionRecord* const FOuter;
  TStringList FMessages, FRefused;
};

}  // namespace Tarvo
