// The templates behind TClass. Only .cpp files include this header: those in which a class describes itself.
//
// Member pointers are kept as pointers to members of TObject, so these templates are made once for each
// value type, not for each class.
#pragma once

#include <tuple>
#include <utility>

#include "Utils/Objects/ValueTypes.h"

namespace Tarvo {

namespace Detail {

template <class V>
class TTypedProperty final : public TPropertyInfo {
 public:
  using TGetter = std::variant<V TObject::*, V (TObject::*)() const, const V& (TObject::*)() const>;
  using TSetter =
      std::variant<std::monostate, V TObject::*, void (TObject::*)(V), void (TObject::*)(const V&)>;

  TTypedProperty(const char* name, TGetter getter, TSetter setter) : FGetter(getter), FSetter(setter) {
    FName = FScriptName = QString::fromLatin1(name);
    FTypeName = TValueOf<V>::TypeName();
    FKind = TValueOf<V>::Kind;
    FEnum = TValueOf<V>::Enum();
    FReadOnly = setter.index() == 0;
  }

  void SetDefault(V value) {
    FDefault = std::move(value);
    FHasDefault = true;
  }

  bool IsDefault(const TObject& object) const override { return FHasDefault && Read(object) == FDefault; }
  TVariant GetValue(const TObject& object) const override {
    if constexpr (std::same_as<V, TStringList>) return TValueOf<V>::ToText(Read(object));
    return TValueOf<V>::ToVariant(Read(object));
  }
  void SetValue(TObject& object, const TVariant& value) const override {
    Write(object, TValueOf<V>::FromVariant(value));
  }
  QString GetText(const TObject& object) const override { return TValueOf<V>::ToText(Read(object)); }
  bool SetText(TObject& object, const QString& text) const override {
    V value{};
    const bool isValue = TValueOf<V>::FromText(text, value);
    if (isValue || FKind == TValueKind::Integer || FKind == TValueKind::Int64)
      Write(object, std::move(value));
    return isValue;
  }
  void Copy(const TObject& from, TObject& to) const override { Write(to, Read(from)); }

 private:
  V Read(const TObject& object) const {
    switch (FGetter.index()) {
      case 0:
        return object.**std::get_if<0>(&FGetter);
      case 1:
        return (object.**std::get_if<1>(&FGetter))();
      default:
        return (object.**std::get_if<2>(&FGetter))();
    }
  }

  void Write(TObject& object, V value) const {
    switch (FSetter.index()) {
      case 0:
        throw EException(Format(u"The property %s is read-only", FName));
      case 1:
        object.**std::get_if<1>(&FSetter) = std::move(value);
        break;
      case 2:
        (object.**std::get_if<2>(&FSetter))(std::move(value));
        break;
      default:
        (object.**std::get_if<3>(&FSetter))(value);
        break;
    }
  }

  TGetter FGetter;
  TSetter FSetter;
  V FDefault{};
};

// The value that a parameter takes from its argument, and gives back where it is passed by reference.
template <class A>
inline constexpr bool IsByReference =
    std::is_lvalue_reference_v<A> && !std::is_const_v<std::remove_reference_t<A>>;

template <class R, class... A>
class TTypedMethod final : public TMethodInfo {
 public:
  using TMethod = std::variant<R (TObject::*)(A...), R (TObject::*)(A...) const>;

  TTypedMethod(const char* name, TMethod method) : FMethod(method) {
    FName = FScriptName = QString::fromLatin1(name);
    (FParameters.push_back({QString(), TValueOf<std::remove_cvref_t<A>>::TypeName(),
                            TValueOf<std::remove_cvref_t<A>>::Kind, IsByReference<A>}),
     ...);
  }

 protected:
  TVariant DoCall(TObject& object, std::span<TVariant> arguments) const override {
    return CallWith(object, arguments, std::index_sequence_for<A...>());
  }

 private:
  template <size_t... I>
  TVariant CallWith(TObject& object, [[maybe_unused]] std::span<TVariant> arguments,
                    std::index_sequence<I...>) const {
    std::tuple<std::remove_cvref_t<A>...> values{Argument<std::remove_cvref_t<A>>(arguments, I)...};
    const auto call = [&]() -> R {
      return FMethod.index() == 0 ? (object.**std::get_if<0>(&FMethod))(Pass<A>(std::get<I>(values))...)
                                  : (object.**std::get_if<1>(&FMethod))(Pass<A>(std::get<I>(values))...);
    };
    TVariant result;
    if constexpr (std::is_void_v<R>)
      call();
    else
      result = TValueOf<std::remove_cvref_t<R>>::ToVariant(call());
    (GiveBack<A>(arguments, I, std::get<I>(values)), ...);
    return result;
  }

  template <class V>
  static V Argument(std::span<TVariant> arguments, size_t index) {
    return index < arguments.size() ? TValueOf<V>::FromVariant(arguments[index]) : V{};
  }

  template <class P, class V>
  static decltype(auto) Pass(V& value) {
    if constexpr (std::is_lvalue_reference_v<P>)
      return static_cast<V&>(value);
    else
      return std::move(value);
  }

  template <class P, class V>
  static void GiveBack(std::span<TVariant> arguments, size_t index, const V& value) {
    if constexpr (IsByReference<P>)
      if (index < arguments.size()) arguments[index] = TValueOf<V>::ToVariant(value);
  }

  TMethod FMethod;
};

// A member of T as a member of TObject, also when T has it from a base class that is no TObject.
template <class T, class M, class C>
auto FieldOfObject(M C::*field) {
  return static_cast<M TObject::*>(static_cast<M T::*>(field));
}

}  // namespace Detail

template <class V>
TPropertySetup<V>& TPropertySetup<V>::Default(V value) {
  static_cast<Detail::TTypedProperty<V>&>(FProperty).SetDefault(std::move(value));
  return *this;
}

template <class V>
template <class C>
TPropertySetup<V>& TPropertySetup<V>::Stored(bool (C::*rule)() const) {
  FProperty.FStoredRule = static_cast<bool (TObject::*)() const>(rule);
  return *this;
}

template <class V>
TPropertySetup<V>& TPropertySetup<V>::NotStored() {
  FProperty.FNeverStored = true;
  return *this;
}

template <class V>
TPropertySetup<V>& TPropertySetup<V>::Public() {
  FProperty.FPublished = false;
  return *this;
}

template <class V>
TPropertySetup<V>& TPropertySetup<V>::Forced() {
  FProperty.FForced = true;
  return *this;
}

template <class V>
TPropertySetup<V>& TPropertySetup<V>::Encrypted() {
  FProperty.FEncrypted = true;
  return *this;
}

template <class V>
TPropertySetup<V>& TPropertySetup<V>::Encrypted(QString (*key)()) {
  FProperty.FKey = key;
  return Encrypted();
}

template <class V>
TPropertySetup<V>& TPropertySetup<V>::OrPlain() {
  FProperty.FMayBePlain = true;
  return *this;
}

template <class V>
TPropertySetup<V>& TPropertySetup<V>::ScriptText() {
  return OfType("TScriptProperty");
}

template <class V>
TPropertySetup<V>& TPropertySetup<V>::OfType(const char* name) {
  FProperty.FTypeName = QString::fromLatin1(name);
  return *this;
}

template <class V>
TPropertySetup<V>& TPropertySetup<V>::RenamedFrom(const char* name) {
  FProperty.FFormerName = QString::fromLatin1(name);
  return *this;
}

template <class V>
TPropertySetup<V>& TPropertySetup<V>::Alias(const char* name) {
  FProperty.FScriptName = QString::fromLatin1(name);
  return *this;
}

template <class V>
TPropertySetup<V>& TPropertySetup<V>::NotScripted() {
  FProperty.FScriptName.clear();
  return *this;
}

template <class V>
TPropertySetup<V>& TPropertySetup<V>::Caption(const char* text) {
  FProperty.FCaption = QString::fromUtf8(text);
  return *this;
}

template <class V>
TPropertySetup<V>& TPropertySetup<V>::Help(const char* text) {
  FProperty.FHelp = QString::fromUtf8(text);
  return *this;
}

template <class V>
TPropertySetup<V>& TPropertySetup<V>::Offers(TKQStringPropertySubtype subtype, const char* fileFilter) {
  FProperty.FSubtype = subtype;
  FProperty.FFileFilter = QString::fromUtf8(fileFilter);
  return *this;
}

template <class V>
TPropertySetup<V>& TPropertySetup<V>::ReadOnly() {
  FProperty.FShownReadOnly = true;
  return *this;
}

template <class V>
TPropertySetup<V>& TPropertySetup<V>::NotShown() {
  FProperty.FShown = false;
  return *this;
}

template <class V>
TPropertySetup<V>& TPropertySetup<V>::Secret() {
  FProperty.FSecret = true;
  return *this;
}

template <class V>
template <class C>
TPropertySetup<V>& TPropertySetup<V>::Secret(bool (C::*rule)() const) {
  FProperty.FSecretRule = static_cast<bool (TObject::*)() const>(rule);
  return *this;
}

template <class T, class Base>
TClass<T, Base>& TClass<T, Base>::StoredAs(const char* name) {
  FInfo.FStoredName = QString::fromLatin1(name);
  return *this;
}

template <class T, class Base>
TClass<T, Base>& TClass<T, Base>::AlsoStoredAs(const char* name) {
  FInfo.FStoredAliases.push_back(QString::fromLatin1(name));
  return *this;
}

template <class T, class Base>
TClass<T, Base>& TClass<T, Base>::FormerClass(const char* name) {
  FInfo.FFormerNames.push_back(QString::fromLatin1(name));
  return *this;
}

template <class T, class Base>
TClass<T, Base>& TClass<T, Base>::Title(const char* title) {
  FInfo.FTitle = QString::fromUtf8(title);
  return *this;
}

template <class T, class Base>
TClass<T, Base>& TClass<T, Base>::Help(const char* text) {
  FInfo.FHelp = QString::fromUtf8(text);
  return *this;
}

template <class T, class Base>
TClass<T, Base>& TClass<T, Base>::HelpPage(const char* file, int topic) {
  FInfo.FHelpPage = QString::fromLatin1(file);
  FInfo.FHelpTopic = topic;
  return *this;
}

template <class T, class Base>
TClass<T, Base>& TClass<T, Base>::Section(const char* heading) {
  FInfo.FSection = QString::fromUtf8(heading);
  return *this;
}

template <class T, class Base>
TClass<T, Base>& TClass<T, Base>::Section(const char* heading,
                                          std::initializer_list<const char*> properties) {
  for (const char* name : properties)
    FInfo.AddToSection(QString::fromUtf8(heading), &FInfo.GetDeclared(name));
  return *this;
}

template <class T, class Base>
TClass<T, Base>& TClass<T, Base>::NotShown(std::initializer_list<const char*> properties) {
  for (const char* name : properties) FInfo.FHidden.push_back(&FInfo.GetDeclared(name));
  return *this;
}

template <class T, class Base>
TClass<T, Base>& TClass<T, Base>::Event(const char* name, std::initializer_list<TEventParameter> parameters) {
  FInfo.FEvents.push_back({QString::fromLatin1(name), parameters});
  return *this;
}

template <class T, class Base>
template <class V, class C>
requires(!std::is_function_v<V>) TPropertySetup<V> TClass<T, Base>::Property(const char* name, V C::*field) {
  const auto member = Detail::FieldOfObject<T>(field);
  auto property = std::make_unique<Detail::TTypedProperty<V>>(name, member, member);
  TPropertySetup<V> setup(*property);
  FInfo.AddProperty(std::move(property));
  return setup;
}

template <class T, class Base>
template <class R, class C>
TPropertySetup<std::remove_cvref_t<R>> TClass<T, Base>::Property(const char* name, R (C::*getter)() const) {
  using V = std::remove_cvref_t<R>;
  auto property =
      std::make_unique<Detail::TTypedProperty<V>>(name, Detail::FieldOfObject<T>(getter), std::monostate());
  TPropertySetup<V> setup(*property);
  FInfo.AddProperty(std::move(property));
  return setup;
}

template <class T, class Base>
template <class R, class C, class A, class D>
TPropertySetup<std::remove_cvref_t<R>> TClass<T, Base>::Property(const char* name, R (C::*getter)() const,
                                                                 void (D::*setter)(A)) {
  using V = std::remove_cvref_t<R>;
  auto property = std::make_unique<Detail::TTypedProperty<V>>(name, Detail::FieldOfObject<T>(getter),
                                                              Detail::FieldOfObject<T>(setter));
  TPropertySetup<V> setup(*property);
  FInfo.AddProperty(std::move(property));
  return setup;
}

template <class T, class Base>
template <class V, class C, class A, class D>
requires(!std::is_function_v<V>) TPropertySetup<V> TClass<T, Base>::Property(const char* name, V C::*field,
                                                                             void (D::*setter)(A)) {
  auto property = std::make_unique<Detail::TTypedProperty<V>>(name, Detail::FieldOfObject<T>(field),
                                                              Detail::FieldOfObject<T>(setter));
  TPropertySetup<V> setup(*property);
  FInfo.AddProperty(std::move(property));
  return setup;
}

template <class T, class Base>
template <class R, class C, class... A>
TMethodSetup TClass<T, Base>::Method(const char* name, R (C::*method)(A...)) {
  auto info = std::make_unique<Detail::TTypedMethod<R, A...>>(name, Detail::FieldOfObject<T>(method));
  TMethodSetup setup(*info);
  FInfo.AddMethod(std::move(info));
  return setup;
}

template <class T, class Base>
template <class R, class C, class... A>
TMethodSetup TClass<T, Base>::Method(const char* name, R (C::*method)(A...) const) {
  auto info = std::make_unique<Detail::TTypedMethod<R, A...>>(name, Detail::FieldOfObject<T>(method));
  TMethodSetup setup(*info);
  FInfo.AddMethod(std::move(info));
  return setup;
}

}  // namespace Tarvo
