// The root of all classes that describe themselves: what is stored, shown, logged or scripted.
#pragma once

#include <concepts>
#include <memory>
#include <string_view>
#include <type_traits>

#include <QString>

#include "Utils/Objects/Variant.h"

namespace Tarvo {

class TClassInfo;
class TPropertyInfo;
class TMethodInfo;
template <class T, class Base>
class TClass;
struct TEventParameter;

// Made by New only. Scripts see the members of its class table.
class TObject : public IDispatch, public std::enable_shared_from_this<TObject> {
 public:
  TObject(const TObject&) = delete;
  TObject& operator=(const TObject&) = delete;

  static void Describe(TClass<TObject, void>&) {}
  const TClassInfo& GetClass() const;

  // Runs when the object is complete: virtual calls and references to itself are safe here. An override
  // begins with the inherited one and sets no plain field, which a constructor does.
  virtual void AfterConstruction() {}

  TMemberKind FindMember(QStringView name) const override;
  TVariant Invoke(QStringView name, std::span<TVariant> arguments) override;
  void Put(QStringView name, std::span<TVariant> arguments) override;
  std::vector<QString> GetMemberNames() const override;
  bool TakesText(QStringView method, size_t argument) const override;

 protected:
  TObject() = default;

 private:
  template <class T, class... TArguments>
  friend std::shared_ptr<T> New(TArguments&&... arguments);

  std::shared_ptr<IDispatch> GetListIn(QStringView property);

  const TClassInfo* FClass = nullptr;
};

// A counted reference to the object itself, in its own type.
template <std::derived_from<TObject> T>
std::shared_ptr<T> Self(T& object) {
  return std::static_pointer_cast<T>(object.shared_from_this());
}

// The declared name of a type, without its namespace.
template <class T>
QString TypeName();

// The table of a class: it can be asked without an object. A class that has no Describe of its own gets a
// table with the members of its base.
template <std::derived_from<TObject> T>
const TClassInfo& ClassOf();

template <class T, class... TArguments>
std::shared_ptr<T> New(TArguments&&... arguments) {
  const auto object = std::make_shared<T>(std::forward<TArguments>(arguments)...);
  object->FClass = &ClassOf<T>();
  object->AfterConstruction();
  return object;
}

// What the editor of a text offers.
enum class TKQStringPropertySubtype { stDefault, stFilePath, stFolderPath, stKQVariable };

// What every member of a table can say of itself. Returned by TClass::Property.
template <class V>
class TPropertySetup {
 public:
  explicit TPropertySetup(TPropertyInfo& property) : FProperty(property) {}

  TPropertySetup& Default(V value);  // a value that files leave out; without it, every value is written
  template <class C>
  TPropertySetup& Stored(bool (C::*rule)() const);
  TPropertySetup& NotStored();                    // shown and scripted, but never in a file
  TPropertySetup& Public();                       // for scripts only
  TPropertySetup& Forced();                       // in copies and TRXML.h files even if not stored
  TPropertySetup& Encrypted();                    // stored under the key of the project
  TPropertySetup& Encrypted(QString (*key)());    // stored under a key of its own
  TPropertySetup& OrPlain();                      // encrypted, but older projects have it in plain text
  TPropertySetup& ScriptText();                   // the type TScriptProperty
  TPropertySetup& OfType(const char* name);       // "TVariableName", ...
  TPropertySetup& RenamedFrom(const char* name);  // the name in older files
  TPropertySetup& Alias(const char* name);        // the name in scripts
  TPropertySetup& NotScripted();

  // For editors and for the log of a run.
  TPropertySetup& Caption(const char* text);  // the name that people see
  TPropertySetup& Help(const char* text);
  TPropertySetup& Offers(TKQStringPropertySubtype subtype, const char* fileFilter = "");
  TPropertySetup& ReadOnly();  // for people; code may set it
  TPropertySetup& NotShown();
  TPropertySetup& Secret();  // the value is never shown
  template <class C>
  TPropertySetup& Secret(bool (C::*rule)() const);

 private:
  TPropertyInfo& FProperty;
};

// Returned by TClass::Method.
class TMethodSetup {
 public:
  explicit TMethodSetup(TMethodInfo& method) : FMethod(method) {}

  TMethodSetup& Parameters(std::initializer_list<const char*> names);
  TMethodSetup& Optional(int count);  // so many of the last parameters may be left out
  TMethodSetup& ElseNothing();  // with any other number, the call does nothing and answers an empty text
  TMethodSetup& Alias(const char* name);

 private:
  TMethodInfo& FMethod;
};

// A parameter of an event. The script may set the one that is passed by reference.
struct TEventParameter {
  const char* Name;
  const char* TypeName = "";  // for editors; empty when it can be anything
  bool IsByReference = false;
};
constexpr TEventParameter ByReference(const char* name, const char* typeName = "") {
  return {name, typeName, true};
}

// How a class describes itself, once, in its .cpp, which includes "Utils/Objects/ClassTable.h":
//
//   void TSetVariableAction::Describe(TClass<TSetVariableAction, TKQAction>& c) {
//     c.StoredAs("action.variable.set").Title("Set Variable").HelpPage("SetVariable.html", 510);
//     c.Property("VariableName", &TSetVariableAction::FVariableName).Caption("Variable Name");
//     c.Property("Modifier", &TSetVariableAction::FModifier).Default(TKQSetVariableModifier::smNone);
//     c.Property("NewValue", &TSetVariableAction::GetNewValue, &TSetVariableAction::SetNewValue);
//   }
//
// A property that the base has already is replaced; what editors show of it stays. An inherited member is
// named through the class itself: &TThis::FField, not &TBase::FField.
template <class T, class Base>
class TClass {
 public:
  explicit TClass(TClassInfo& info) : FInfo(info) {}

  TClass& StoredAs(const char* name);      // the name in project files
  TClass& AlsoStoredAs(const char* name);  // a further name that is read
  TClass& FormerClass(const char* name);   // its name in the older XML (Serialization/TRXML.h)
  TClass& Title(const char* title);        // the name that people see
  TClass& Help(const char* text);          // what it does; lists have only the first sentence
  TClass& HelpPage(const char* file, int topic = -1);

  // In editors, the properties that follow stand under a heading of their own, until the next one. Without a
  // heading, those with a caption stand under the title of the object's class.
  TClass& Section(const char* heading);
  TClass& Section(const char* heading,
                  std::initializer_list<const char*> properties);   // these, in this order
  TClass& NotShown(std::initializer_list<const char*> properties);  // inherited ones that editors leave out

  // Something that can have a script. Its first parameter is always "Action".
  TClass& Event(const char* name, std::initializer_list<TEventParameter> parameters = {});

  template <class V, class C>
  requires(!std::is_function_v<V>) TPropertySetup<V> Property(const char* name, V C::*field);
  template <class R, class C>
  TPropertySetup<std::remove_cvref_t<R>> Property(const char* name, R (C::*getter)() const);  // read-only
  template <class R, class C, class A, class D>
  TPropertySetup<std::remove_cvref_t<R>> Property(const char* name, R (C::*getter)() const,
                                                  void (D::*setter)(A));
  template <class V, class C, class A, class D>
  requires(!std::is_function_v<V>) TPropertySetup<V> Property(const char* name, V C::*field,
                                                              void (D::*setter)(A));

  template <class R, class C, class... A>
  TMethodSetup Method(const char* name, R (C::*method)(A...));
  template <class R, class C, class... A>
  TMethodSetup Method(const char* name, R (C::*method)(A...) const);

 private:
  TClassInfo& FInfo;
};

namespace Detail {

template <class C, class B>
struct TDescribed {
  using TOwner = C;
  using TBase = B;
};
template <class C, class B>
TDescribed<C, B> DescribedBy(void (*)(TClass<C, B>&));

template <class T>
constexpr std::string_view TypeSignature() {
  return __PRETTY_FUNCTION__;
}
QString NameInSignature(std::string_view signature);

using TFactory = std::shared_ptr<TObject> (*)();
const TClassInfo& BuildClass(const QString& name, const TClassInfo* base, TFactory factory,
                             void (*describe)(TClassInfo&));

template <class T>
constexpr TFactory FactoryOf() {
  if constexpr (std::is_default_constructible_v<T> && !std::is_abstract_v<T>)
    return [] { return std::shared_ptr<TObject>(New<T>()); };
  else
    return nullptr;
}

}  // namespace Detail

template <class T>
QString TypeName() {
  return Detail::NameInSignature(Detail::TypeSignature<T>());
}

template <std::derived_from<TObject> T>
const TClassInfo& ClassOf() {
  using TFound = decltype(Detail::DescribedBy(&T::Describe));
  if constexpr (std::same_as<T, TObject>) {
    static const TClassInfo& info = Detail::BuildClass(TypeName<T>(), nullptr, nullptr, [](TClassInfo&) {});
    return info;
  } else if constexpr (std::same_as<T, typename TFound::TOwner>) {
    static const TClassInfo& info =
        Detail::BuildClass(TypeName<T>(), &ClassOf<typename TFound::TBase>(), Detail::FactoryOf<T>(),
                           [](TClassInfo& unfinished) {
                             TClass<T, typename TFound::TBase> description(unfinished);
                             T::Describe(description);
                           });
    return info;
  } else {
    static const TClassInfo& info = Detail::BuildClass(TypeName<T>(), &ClassOf<typename TFound::TOwner>(),
                                                       Detail::FactoryOf<T>(), [](TClassInfo&) {});
    return info;
  }
}

}  // namespace Tarvo
