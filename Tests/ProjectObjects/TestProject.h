// A project and an action, as far as a project's data objects need them.
#pragma once

#include "Actions/Interfaces.h"
#include "Project/Interfaces.h"
#include "ProjectObjects/List.h"
#include "Serialization/XML.h"
#include "Support.h"
#include "VariableLookup/ExpressionExpander.h"
#include "Variables/Namespace.h"

namespace Tarvo {

class TObjectProject : public IKQProject {
 public:
  QString GetName() const override { return u"Test"_s; }
  QString GetFileName() const override { return {}; }
  QString GetProjectID() const override { return {}; }
  QString GetEditPassword() const override { return {}; }
  TCryptoAlgorithm GetCryptoAlgorithm() const override { return {}; }
  std::shared_ptr<TVariableNamespace> GetVariables() const override { return Variables; }
  std::shared_ptr<TKQProjectObjectList> GetProjectObjectList() const override { return Objects; }
  void RemoveActionList(const ITarget&) override {}

  template <std::derived_from<TProjectObject> T>
  std::shared_ptr<T> Add(const QString& name) {
    const auto object = New<T>();
    object->SetName(name);
    Objects->AddObject(object);
    return object;
  }
  QString Expand(const QString& text) {
    return TExpressionExpander::ExpandExpression(this, Variables.get(), text, true);
  }

  std::shared_ptr<TKQProjectObjectList> Objects = std::make_shared<TKQProjectObjectList>();
  const std::shared_ptr<TVariableNamespace> Variables = New<TVariableNamespace>();
};

// What a project file makes of an object.
template <std::derived_from<TSerializableObject> T>
std::shared_ptr<T> StoreAndRead(T& object) {
  return std::dynamic_pointer_cast<T>(TXMLReader::Deserialize(TXMLWriter::WriteRootObject(object)));
}

// Calls a member as a script does.
template <class... T>
TVariant Call(IDispatch& object, QStringView member, const T&... arguments) {
  std::vector<TVariant> values{TVariant(arguments)...};
  return object.Invoke(member, values);
}

// Writes its messages down, and can be stopped.
class TTestAction : public IKQActionInternal {
 public:
  explicit TTestAction(TVariableNamespace& variables) : FVariables(variables) {}

  bool TryExpandExpression(const QString& propertyName, const QString& value, QString& result,
                           bool failIfBlank) override {
    result = TExpressionExpander::ExpandExpression(nullptr, &FVariables, value, true);
    if (!failIfBlank || !result.isEmpty()) return true;
    SendMessage(propertyName + u" is empty"_s, TStatusTag::Error);
    return false;
  }
  QString SafeExpandExpression(const QString& value, bool raise) const override {
    return TExpressionExpander::SafeExpandExpression(nullptr, &FVariables, value, raise);
  }
  void SendMessage(const QString& text, TStatusTag tag) override {
    Log.push_back(EnumName(tag) + u": "_s + text);
  }
  bool IsStopSignalled() const override { return StopAfter >= 0 && Questions++ >= StopAfter; }
  TVariant GetVariableValue(const QString& name) const override {
    const auto variable = FVariables.ResolveVariable(name);
    return variable ? variable->GetAsVariant() : TVariant();
  }

  std::vector<QString> Log;
  int StopAfter = -1;  // so many questions; -1: never
  mutable int Questions = 0;

 private:
  TVariableNamespace& FVariables;
};

}  // namespace Tarvo
