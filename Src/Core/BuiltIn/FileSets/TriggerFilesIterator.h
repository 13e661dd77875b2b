#pragma once

#include "Actions/BaseIterator.h"
#include "ProjectObjects/TriggerFiles.h"

namespace Tarvo {

// Runs its children once for each file whose change has started the run on an integration server. Projects
// may have it, but the IDE does not offer it.
class TTrigerFilesIteratorAction : public TKQBaseIterator {
 public:
  static void Describe(TClass<TTrigerFilesIteratorAction, TKQBaseIterator>& c);

 protected:
  bool BeforeFirstIteration() override;
  TVariant GetCurrentValue() override;

 private:
  void SetFileNameVariable(const QString& name);

  QString FFileNameVariable, FVersionVariable, FUserNameVariable, FCommentVariable, FActionVariable;
  std::vector<TTriggerFile> FFiles;
};

}  // namespace Tarvo
