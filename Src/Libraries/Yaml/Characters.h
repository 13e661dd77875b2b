// The characters that the readers of YAML and JSON tell apart.
#pragma once

namespace Tarvo::Yaml {

constexpr bool IsBlank(char16_t c) { return c == u' ' || c == u'\t'; }
constexpr bool IsLineBreak(char16_t c) { return c == u'\n' || c == u'\r'; }
constexpr bool IsDigit(char16_t c) { return c >= u'0' && c <= u'9'; }
constexpr bool IsAlpha(char16_t c) { return (c >= u'a' && c <= u'z') || (c >= u'A' && c <= u'Z'); }

// -1 for anything that is no hexadecimal digit.
constexpr int HexDigit(char16_t c) {
  if (IsDigit(c)) return c - u'0';
  if (c >= u'a' && c <= u'f') return c - u'a' + 10;
  return c >= u'A' && c <= u'F' ? c - u'A' + 10 : -1;
}

// What separates the parts of a collection in brackets.
constexpr bool IsFlowIndicator(char16_t c) {
  return c == u',' || c == u'[' || c == u']' || c == u'{' || c == u'}';
}

}  // namespace Tarvo::Yaml
