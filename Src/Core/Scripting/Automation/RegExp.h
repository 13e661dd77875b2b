#pragma once

#include "Scripting/Automation/ItemList.h"
#include "Utils/RegularExpression.h"

namespace Tarvo {

// VBScript.RegExp: regular expressions as JavaScript writes them.
class TRegExp : public TSequentialObject {
 public:
  static void Describe(TClass<TRegExp, TAutomationObject>& c);

  std::shared_ptr<TItemList> Execute(const QString& text) const;
  bool Test(const QString& text) const;
  QString Replace(const QString& text, const QString& replacement) const;  // $1, $&, $`, $' and $$

 private:
  std::vector<TMatch> Find(const QString& text, bool wantsAll) const;

  QString FPattern;
  bool FIgnoreCase = false, FGlobal = false, FMultiline = false;
};

}  // namespace Tarvo
