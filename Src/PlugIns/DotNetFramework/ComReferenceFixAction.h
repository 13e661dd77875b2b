#pragma once

#include "Actions/Base.h"

namespace Tarvo {

// Makes the reference of a Visual Studio project to a type library point at the version that is registered on
// this machine.
class TKQDotNetComReferenceFixAction : public TKQAction {
 public:
  static void Describe(TClass<TKQDotNetComReferenceFixAction, TKQAction>& c);
  QString GetFormattedDescription() const override;

 protected:
  bool Execute() override;

 private:
  struct TTypeLibrary {
    QString Guid;
    int Major = 0, Minor = 0;
  };
  TTypeLibrary FindTypeLibrary(const QString& progID);
  void FindVersion(TTypeLibrary& library);

  QString FProgID, FReferenceName, FProjectFile;
};

void RegisterComReferenceFix();

}  // namespace Tarvo
