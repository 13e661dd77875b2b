#pragma once

#include "Utils/Objects/Object.h"

namespace Tarvo {

// The base of the objects that scripts make by name, and of those that they get from them. Their tables say
// what they can do; an item that is read by a method is set by PutItem.
class TAutomationObject : public TObject {
 public:
  QString GetTypeName() const;  // as scripts know it

  TMemberKind FindMember(QStringView name) const override;
  TVariant Invoke(QStringView name, std::span<TVariant> arguments) override;
  void Put(QStringView name, std::span<TVariant> arguments) override;

 protected:
  virtual QStringView GetDefaultMember() const { return {}; }
  // Sets object.Member(index). False when the member has no items.
  virtual bool PutItem(QStringView /*member*/, const TVariant& /*index*/, const TVariant& /*value*/) {
    return false;
  }
};

}  // namespace Tarvo
