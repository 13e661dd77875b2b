#include "Serialization/ProjectUpgrade.h"

#include "Project/Interfaces.h"
#include "Serialization/ObjectReader.h"
#include "Serialization/Registry.h"

namespace Tarvo {

namespace {

using TObjectPtr = std::shared_ptr<TSerializableObject>;

void AddProperty(TXMLNode object, QStringView name, QStringView value) {
  TXMLNode property = object.AddElement(u"Property");
  property.SetAttribute(u"name", name);
  property.SetAttribute(u"type", u"string");
  property.SetAttribute(u"MultiValue", u"1");
  property.SetCData(value);
}

// Scripts were properties of the project. The text keeps the escaping that it has.
void MoveGlobalScript(const TXMLDocument& document, const QString& propertyName, QStringView language) {
  TXMLNode property = document.SelectNode(u"/TRXML/Object/Property[@name='"_s + propertyName + u"']"_s);
  if (!property) return;
  const QString script = property.GetText();
  if (!script.isEmpty()) {
    TXMLNode object = property.GetParent().AddElement(u"Object");
    object.SetAttribute(u"Class", u"TKQProjectGlobalScript");
    AddProperty(object, u"Script", script);
    AddProperty(object, u"ScriptLanguage", language);
  }
  property.Remove();
}

std::shared_ptr<ITarget> FindActionList(const IKQProject& project, QStringView name) {
  std::shared_ptr<ITarget> found;
  project.GetChildren([&](TSerializableObject& child) {
    auto* list = dynamic_cast<ITarget*>(&child);
    if (!found && list && SameLetters(list->GetListName(), name)) found = Self(*list);
  });
  return found;
}

// Makes objects as a reader does, by their stored names.
class TObjectMaker {
 public:
  struct TValue {
    QStringView Name;
    QString Text;
  };

  explicit TObjectMaker(TObjectPtr root) : FRoot(std::move(root)) {}

  TObjectPtr Make(const QString& storedName, std::initializer_list<TValue> values,
                  std::initializer_list<TObjectPtr> children) const {
    const TClassInfo* info = TSerializationRegistry::FindClass(storedName).ClassType;
    if (!info)
      throw ESerializableClassNotFound(storedName, u"class : "_s + storedName + u" not registered"_s);
    const TObjectPtr object = CreateObject(*info, storedName, nullptr, FRoot);
    TValueReader reader(*object);
    for (const auto& [name, text] : values) reader.Read(*FindStoredProperty(*object, name), text, false, {});
    for (const TObjectPtr& child : children) object->AddChildObject(child);
    object->Loaded();
    return object;
  }

  TObjectPtr MakeRunActionList(const ITarget& list, bool isEnabled) const {
    return Make(u"action.target.execute"_s,
                {{u"ActionListID", list.GetTargetID()}, {u"Enabled", isEnabled ? u"True"_s : u"False"_s}},
                {});
  }

 private:
  TObjectPtr FRoot;
};

// Try Main, catch with OnFailure and stop.
TObjectPtr MakeDefaultList(const std::shared_ptr<IKQProject>& project, const ITarget& main,
                           const ITarget& onFailure) {
  const TObjectMaker maker(project);
  return maker.Make(u"target"_s, {{u"Name", u"Default"_s}},
                    {maker.Make(u"rootaction"_s, {},
                                {maker.Make(u"action.try"_s, {}, {maker.MakeRunActionList(main, true)}),
                                 maker.Make(u"action.catch"_s, {},
                                            {maker.MakeRunActionList(onFailure, onFailure.HasActions()),
                                             maker.Make(u"action.build.stop"_s, {}, {})}),
                                 maker.Make(u"action.end"_s, {}, {})})});
}

// The empty list that every new project begins with is not part of the old one.
void MakeWayForDefaultList(IKQProject& project, const TXMLDocument& document) {
  const auto list = FindActionList(project, u"Default");
  if (!list) return;
  if (document.SelectNode(u"//Object[@XMLID="_s + QuoteForXPath(list->GetObjectID()) + u"]"_s))
    list->SetListName(u"Default_"_s);
  else
    project.RemoveActionList(*list);
}

}  // namespace

bool IsOldProject(const TXMLDocument& document, TProjectFileVersion version) {
  return version != TProjectFileVersion::or1 ||
         !document.SelectNode(u"//Object[@Class='TRootAction'] | //Property[@name='VariableScope']"_s);
}

void UpgradeDocument(const TXMLDocument& document, TProjectFileVersion version) {
  if (version > TProjectFileVersion::or3) return;
  for (TXMLNode property : document.SelectNodes(u"//Property[@name='VariableType']"_s)) {
    property.SetAttribute(u"name", u"VariableScope");
    property.SetAttribute(u"type", u"TKQVariableScope");
  }
  if (version > TProjectFileVersion::or2) return;
  MoveGlobalScript(document, u"GlobalJScript"_s, u"JavaScript");
  MoveGlobalScript(document, u"GlobalVBScript"_s, u"VBScript");
  // What these say of an action list is clear from its name.
  for (TXMLNode property : document.SelectNodes(
           u"//Object[@Class='TTarget']/Property[@name='IsMain' or @name='IsFailure' or @name='ListID']"_s))
    property.Remove();
}

void UpgradeTo8(const std::shared_ptr<IKQProject>& project, const TXMLDocument& document) {
  const auto main = FindActionList(*project, u"Main"), onFailure = FindActionList(*project, u"OnFailure");
  if (!main) return;
  MakeWayForDefaultList(*project, document);
  main->SetIsMain(false);
  if (onFailure && onFailure->GetActionCount() > 0) {
    project->AddChildObject(MakeDefaultList(project, *main, *onFailure));
  } else {
    if (onFailure) project->RemoveActionList(*onFailure);
    main->SetListName(u"Default"_s);
  }
}

}  // namespace Tarvo
