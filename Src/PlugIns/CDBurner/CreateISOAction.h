#pragma once

#include "PlugIns/CDBurner/ImageAction.h"

namespace Tarvo {

// Writes files into an ISO file, which can be burnt later.
class TKQCDCreateISOAction : public TImageAction {
 public:
  static void Describe(TClass<TKQCDCreateISOAction, TImageAction>& c);
  QString GetFormattedDescription() const override;

 protected:
  bool UseDrive() const override { return false; }
  bool DoAction() override;
  bool Validate(TKQActionValidationError& errors) override;

 private:
  void WriteImage(QIODevice& image, const QString& fileName);

  QString FISOFile;
};

}  // namespace Tarvo
