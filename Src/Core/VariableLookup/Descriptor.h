// What a reference can stand for: "%Name.Trim%" is a member of a value, "%FileSet.File(0)%" one of an object.
#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "Utils/Objects/Variant.h"

namespace Tarvo {

// An object, a value or a function, with members of its own. Names are found without regard to the case of A
// to Z. Members are looked up while a text is parsed and values are taken afterwards, so a member computes
// its value from its parent when it is asked, never earlier.
class IDescriptor : public std::enable_shared_from_this<IDescriptor> {
 public:
  virtual ~IDescriptor() = default;

  virtual QString GetObjectTypeName() const = 0;
  virtual TVariant GetValue() const = 0;

  virtual std::vector<QString> GetMemberNames() const = 0;
  virtual std::shared_ptr<IDescriptor> FindMember(QStringView name) const = 0;  // none when there is none

  // Only a function takes parameters. It gets them, be it none, before the value is taken.
  virtual bool IsFunction() const { return false; }
  virtual void SetParameters(const std::vector<QString>&) {}
};

enum class TDescriptorType { String, Integer, Float, Boolean, DateTime };

// A value of a known type. Its members are those of the type, such as Trim of a text or Format of a date.
class TValueDescriptor : public IDescriptor {
 public:
  TValueDescriptor(TDescriptorType type, std::function<TVariant()> value)
      : FType(type), FValue(std::move(value)) {}
  explicit TValueDescriptor(const TMarkedText& text)
      : TValueDescriptor(TDescriptorType::String, [text] { return text; }) {}

  QString GetObjectTypeName() const override;
  TVariant GetValue() const override { return FValue(); }
  std::vector<QString> GetMemberNames() const override;
  std::shared_ptr<IDescriptor> FindMember(QStringView name) const override;

 private:
  const TDescriptorType FType;
  const std::function<TVariant()> FValue;
};

// A member that takes parameters. A text that it gives has members again.
class TFunctionDescriptor : public IDescriptor {
 public:
  using TFunction = std::function<TVariant(const std::vector<QString>& parameters)>;

  TFunctionDescriptor(TDescriptorType returnType, TFunction function)
      : FReturnType(returnType), FFunction(std::move(function)) {}

  QString GetObjectTypeName() const override;
  TVariant GetValue() const override { return FFunction(FParameters); }
  std::vector<QString> GetMemberNames() const override;
  std::shared_ptr<IDescriptor> FindMember(QStringView name) const override;
  bool IsFunction() const override { return true; }
  void SetParameters(const std::vector<QString>& parameters) override { FParameters = parameters; }

 private:
  const TDescriptorType FReturnType;
  const TFunction FFunction;
  std::vector<QString> FParameters;
};

}  // namespace Tarvo
