#include "Scripting/JavaScript/LongTexts.h"

#include <algorithm>

#include "Scripting/JavaScript/Errors.h"
#include "Scripting/JavaScript/Values.h"

namespace Tarvo {

namespace {

const void* PlaceOf(JSString* string) {
  const JS::AutoCheckCannotGC noCollection;
  JSLinearString* const linear = JS_ASSERT_STRING_IS_LINEAR(string);
  if (JS::LinearStringHasLatin1Chars(linear)) return JS::GetLatin1LinearStringChars(noCollection, linear);
  return JS::GetTwoByteLinearStringChars(noCollection, linear);
}

}  // namespace

// Two texts at one address are the same: while one is here, nobody writes to it or gets its memory.
JSString* TLongTexts::ToScript(const QString& text) {
  for (const TLongText& known : FTexts)
    if (known.Text.constData() == text.constData() && known.Text.size() == text.size()) return known.String;
  const JS::RootedString string(FJs, Check(JS_NewUCStringCopyN(FJs, CharsOf(text), size_t(text.size()))));
  return Add(string, text).String;
}

// The interpreter adds to a string where it stands, if there is room. So of two strings that begin at the
// same place, the longer one begins with the shorter one.
QString TLongTexts::FromScript(JS::HandleString string) {
  Check(JS_EnsureLinearString(FJs, string));
  const auto length = qsizetype(JS::GetStringLength(string));
  const auto found = std::ranges::find_if(FTexts, [&](const TLongText& known) {
    return PlaceOf(known.String) == PlaceOf(string) && known.Text.size() <= length;
  });
  TLongText& known = found != FTexts.end() ? *found : Add(string, {});
  if (known.Text.size() < length) Extend(known, string);
  return known.Text;
}

TLongTexts::TLongText& TLongTexts::Add(JS::HandleString string, const QString& text) {
  constexpr size_t most = 4;
  // One that the engine has given up will not be asked for again.
  FTexts.remove_if([](const TLongText& known) { return known.Text.isDetached(); });
  if (FTexts.size() == most) FTexts.pop_back();
  return FTexts.emplace_front(TLongText{JS::PersistentRootedString(FJs, string), text, {}});
}

// Two texts take turns. The variable still shares the newer one, which would be copied to grow. But it has
// given up the one before, and that grows where it stands.
void TLongTexts::Extend(TLongText& known, JS::HandleString string) {
  const auto length = qsizetype(JS::GetStringLength(string));
  QString& text = known.TextBefore;
  const qsizetype begin = text.isDetached() ? text.size() : 0;
  if (begin == 0) text = QString(length, Qt::Uninitialized);
  text.resize(length);
  JSLinearString* const linear = JS_ASSERT_STRING_IS_LINEAR(string);
  JS::CopyLinearStringChars(reinterpret_cast<char16_t*>(text.data()) + begin, linear, size_t(length - begin),
                            size_t(begin));
  std::swap(known.Text, known.TextBefore);
  known.String = string;
}

}  // namespace Tarvo
