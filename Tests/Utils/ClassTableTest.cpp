// Classes like those of the engine, described with the class table.
#include "Logging/Types.h"
#include "Support.h"
#include "Utils/FormatSettings.h"
#include "Utils/Objects/ClassTable.h"
#include "Utils/Objects/Rtti.h"
#include "Variables/Types.h"

namespace Tarvo {
namespace {

class IVariableLike : public TObject {
 public:
  virtual QString GetAsText() const = 0;
};

// A variable: stored rules, an encrypted value, an enumeration with old names.
class TVariableLike : public IVariableLike {
 public:
  static void Describe(TClass<TVariableLike, IVariableLike>& c) {
    c.StoredAs("Variable").Title("Variable").FormerClass("TKQVariable");
    c.Property("Name", &TVariableLike::FName);
    c.Property("DefaultValue", &TVariableLike::FValue).Stored(&TVariableLike::IsPlain);
    c.Property("EncryptedValue", &TVariableLike::FValue)
        .Stored(&TVariableLike::IsSecret)
        .Encrypted()
        .NotScripted();
    c.Property("VariableType", &TVariableLike::FType).RenamedFrom("BasicType");
    c.Property("AsText", &TVariableLike::GetAsText).Alias("Value");
  }

  QString GetAsText() const override { return FValue + u'!'; }
  bool IsSecret() const { return FType == TVariableType::btPassword; }
  bool IsPlain() const { return !IsSecret(); }

 protected:
  QString FName, FValue;
  TVariableType FType = TVariableType::btVariant;
};

// A facet beside the line of the described classes.
class ILoopLike {
 public:
  virtual ~ILoopLike() = default;
  int GetTurns() const { return FTurns; }

 protected:
  int FTurns = 3;
};

// An action: defaults, setters that clamp, members of its base and of a facet, methods.
class TActionLike : public TVariableLike, public ILoopLike {
 public:
  static void Describe(TClass<TActionLike, TVariableLike>& c) {
    c.StoredAs("action.like");
    c.Property("name", &TActionLike::GetName, &TActionLike::SetName);
    c.Property("PauseInterval", &TActionLike::FPause, &TActionLike::SetPause)
        .Default(0)
        .Caption("Pause")
        .Help("In milliseconds");
    c.Property("Enabled", &TActionLike::FEnabled).Default(true);
    c.Property("Turns", &TActionLike::GetTurns);
    c.Property("Factor", &TActionLike::FFactor);
    c.Property("Options", &TActionLike::FOptions);
    c.Property("Lines", &TActionLike::FLines);
    c.Property("Script", &TActionLike::FScript).ScriptText().NotStored();
    c.Method("Add", &TActionLike::Add).Parameters({"Left", "Right"}).Optional(1);
    c.Method("Split", &TActionLike::Split);
    c.Method("GetOther", &TActionLike::GetOther);

    c.Section("Behaviour", {"Enabled", "PauseInterval"});
    c.HelpPage("Like.html", 7)
        .NotShown({"Turns"})
        .Event("OnEnd", {{"Seconds"}, ByReference("Fail", "Boolean")});
  }

  const QString& GetName() const { return FName; }
  void SetName(const QString& name) { FName = name.trimmed(); }
  void SetPause(quint32 pause) { FPause = std::min(pause, 18000000u); }
  int Add(int left, int right) const { return left + right; }
  bool Split(QString& text, const QString& at) {
    const qsizetype found = text.indexOf(at);
    if (found >= 0) text.truncate(found);
    return found >= 0;
  }
  std::shared_ptr<TActionLike> GetOther() { return Self(*this); }
  void AfterConstruction() override { MadeAs = GetClass().GetName(); }

  QString MadeAs;

 private:
  quint32 FPause = 0;
  bool FEnabled = true;
  double FFactor = 0;
  TKQLogExportOptions FOptions;
  TStringList FLines;
  QString FScript;
};

class TUndescribed : public TActionLike {};

// Declares an inherited property again.
class TSpecialAction : public TActionLike {
 public:
  static void Describe(TClass<TSpecialAction, TActionLike>& c) {
    c.Property("PauseInterval", &TSpecialAction::FSeconds).Secret(&TSpecialAction::IsSecret);
    c.Property("Color", &TSpecialAction::FSeconds).NotShown();
    c.Section("Special");
    c.Property("Kind", &TSpecialAction::FSeconds);
    c.Event("OnBegin");
  }

 private:
  int FSeconds = 0;
};

const TPropertyInfo* Find(const TObject& object, QStringView name) {
  return object.GetClass().FindProperty(name);
}

TEST(ClassTable, DescribesClassesInLines) {
  const TClassInfo& action = ClassOf<TActionLike>();
  EXPECT_EQ(action.GetName(), u"TActionLike"_s);
  EXPECT_EQ(action.GetStoredName(), u"action.like"_s);
  EXPECT_TRUE(action.DescendsFrom(ClassOf<IVariableLike>()));
  EXPECT_FALSE(ClassOf<IVariableLike>().CanCreate());
  EXPECT_EQ(ClassOf<TUndescribed>().GetStoredName(), QString());
  EXPECT_EQ(ClassOf<TUndescribed>().GetBase(), &action);

  std::vector<QString> names;
  for (const TPropertyInfo* property : action.GetProperties()) names.push_back(property->GetName());
  EXPECT_THAT(names, testing::ElementsAre(u"name"_s, u"DefaultValue"_s, u"EncryptedValue"_s,
                                          u"VariableType"_s, u"AsText"_s, u"PauseInterval"_s, u"Enabled"_s,
                                          u"Turns"_s, u"Factor"_s, u"Options"_s, u"Lines"_s, u"Script"_s));
  EXPECT_EQ(action.GetSortedProperties().front()->GetName(), u"AsText"_s);

  const std::shared_ptr<TObject> made = ClassOf<TUndescribed>().Create();
  EXPECT_EQ(static_cast<TActionLike&>(*made).MadeAs, u"TUndescribed"_s);
}

TEST(ClassTable, TellsEditorsWhatToShow) {
  const TClassInfo& special = ClassOf<TSpecialAction>();
  QStringList shown;
  for (const TPropertySection& section : special.GetSections()) {
    shown.append(u'[' + section.Heading + u']');
    for (const TPropertyInfo* property : section.Properties) shown.append(property->GetCaption());
  }
  EXPECT_EQ(shown.join(u' '), u"[Behaviour] Enabled Pause [Special] Kind"_s);
  const TPropertyInfo* const pause = special.FindProperty(u"PauseInterval");
  EXPECT_EQ(pause->GetHelp(), u"In milliseconds"_s);
  EXPECT_FALSE(pause->IsSecret(*New<TSpecialAction>()));

  QStringList hidden;
  for (const TPropertyInfo* property : special.GetHiddenProperties()) hidden.append(property->GetName());
  EXPECT_EQ(hidden.join(u' '), u"Turns Color"_s);
  EXPECT_EQ(special.GetHelpTopic(), 7);
  ASSERT_EQ(special.GetEvents().size(), 2u);
  EXPECT_TRUE(special.FindEvent(u"onend")->Parameters[1].IsByReference);
}

TEST(ClassTable, ReadsAndWritesPropertiesAsText) {
  SetFormatSettings({u','});  // files do not follow the locale
  EnumInfo<TVariableType>().AddAlias(u"vtText"_s, u"btString"_s);
  const struct {
    QStringView Property;
    QString Text, Result;
  } cases[] = {
      {u"PauseInterval", u"20000000"_s, u"18000000"_s},
      {u"PauseInterval", u"-1"_s, u"0"_s},
      {u"Enabled", u"yes"_s, u"True"_s},
      {u"Enabled", u"0"_s, u"False"_s},
      {u"Enabled", u"-1"_s, u"True"_s},
      {u"VariableType", u"BTSTRING"_s, u"btString"_s},
      {u"VariableType", u"nonsense"_s, u"btString"_s},
      {u"VariableType", u"VTTEXT"_s, u"btString"_s},
      {u"Factor", u"2.25"_s, u"2.25"_s},
      {u"Factor", u"NaN"_s, u"0"_s},
      {u"Options", u"[eoIncludeSearch, eoIncludeHeading]"_s, u"[eoIncludeHeading,eoIncludeSearch]"_s},
      {u"Options", u"eoExportFromRoot"_s, u"[eoExportFromRoot]"_s},
      {u"Lines", u"a\nb"_s, u"a\r\nb\r\n"_s},
      {u"Name", u" n "_s, u"n"_s}};
  const auto object = New<TActionLike>();
  for (const auto& [property, text, result] : cases) {
    SetPropAsString(*object, Find(*object, property), text);
    EXPECT_EQ(GetPropAsString(*object, Find(*object, property)), result) << property.toString().toStdString();
  }
  SetFormatSettings({});
  EXPECT_THROW(SetPropAsString(*object, Find(*object, u"Factor"), u"x"_s), EConvertError);
  EXPECT_EQ(MessageOf([&] { SetPropAsString(*object, Find(*object, u"Options"), u"[x]"_s); }),
            u"Invalid Enum Value!"_s);
  EXPECT_EQ(GetPropAsString(*object, nullptr), QString());
}

TEST(ClassTable, KnowsWhatIsStored) {
  const auto object = New<TActionLike>();
  EXPECT_TRUE(Find(*object, u"DefaultValue")->IsStored(*object));
  EXPECT_FALSE(Find(*object, u"EncryptedValue")->IsStored(*object));
  SetPropAsString(*object, Find(*object, u"VariableType"), u"btPassword"_s);
  EXPECT_FALSE(Find(*object, u"DefaultValue")->IsStored(*object));
  EXPECT_TRUE(Find(*object, u"EncryptedValue")->IsStored(*object));
  EXPECT_TRUE(Find(*object, u"Enabled")->IsDefault(*object));
  EXPECT_FALSE(Find(*object, u"Factor")->IsDefault(*object));
  EXPECT_FALSE(Find(*object, u"Script")->IsStored(*object));
  EXPECT_EQ(Find(*object, u"Script")->GetTypeName(), u"TScriptProperty"_s);
  EXPECT_TRUE(Find(*object, u"Turns")->IsReadOnly());
}

TEST(ClassTable, AnswersScripts) {
  const auto object = New<TActionLike>();
  const auto call = [&](QStringView name, TVariantArray arguments = {}) {
    return object->Invoke(name, arguments);
  };
  EXPECT_EQ(call(u"ADD", {2, u"40"_s}), TVariant(42));
  EXPECT_EQ(call(u"add", {2}), TVariant(2));
  EXPECT_EQ(MessageOf([&] { call(u"add"); }), u"Add expects 2 parameters but got 0"_s);
  EXPECT_THROW(call(u"add", {u"x"_s, 1}), EConvertError);

  TVariantArray arguments = {u"key=value"_s, u"="_s};
  EXPECT_EQ(object->Invoke(u"Split", arguments), TVariant(true));
  EXPECT_EQ(arguments[0], TVariant(u"key"_s));

  TVariantArray name = {u"N"_s};
  call(u"GetOther").ToObject()->Put(u"Name", name);
  EXPECT_EQ(call(u"Name"), TVariant(u"N"_s));
  EXPECT_EQ(call(u"Value"), TVariant(u"!"_s));
  EXPECT_EQ(object->FindMember(u"EncryptedValue"), TMemberKind::None);
  EXPECT_EQ(object->FindMember(u"Split"), TMemberKind::Method);
}

TEST(ClassTable, GivesNoSecondLifeToDyingObjects) {
  auto object = New<TActionLike>();
  const std::weak_ptr<TActionLike> weak = object;
  EXPECT_EQ(weak.lock(), object);
  object.reset();
  EXPECT_EQ(weak.lock(), nullptr);
}

}  // namespace
}  // namespace Tarvo
