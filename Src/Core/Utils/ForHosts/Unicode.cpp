#include "Utils/ForHosts/Unicode.h"

#include <algorithm>

#include "Utils/Text.h"

namespace Tarvo {

namespace {

struct TCodePage {
  int Number;
  QStringView Name;
};

constexpr TCodePage CodePages[] = {{37, u"IBM EBCDIC - U.S./Canada"},
                                   {437, u"OEM - United States"},
                                   {500, u"IBM EBCDIC - International"},
                                   {708, u"Arabic - ASMO"},
                                   {720, u"Arabic - Transparent ASMO"},
                                   {737, u"OEM - Greek 437G"},
                                   {775, u"OEM - Baltic"},
                                   {850, u"OEM - Multilingual Latin I"},
                                   {852, u"OEM - Latin II"},
                                   {855, u"OEM - Cyrillic"},
                                   {857, u"OEM - Turkish"},
                                   {858, u"OEM - Multilingual Latin I + Euro"},
                                   {860, u"OEM - Portuguese"},
                                   {861, u"OEM - Icelandic"},
                                   {862, u"OEM - Hebrew"},
                                   {863, u"OEM - Canadian French"},
                                   {864, u"OEM - Arabic"},
                                   {865, u"OEM - Nordic"},
                                   {866, u"OEM - Russian"},
                                   {869, u"OEM - Modern Greek"},
                                   {874, u"ANSI/OEM - Thai"},
                                   {875, u"IBM EBCDIC - Modern Greek"},
                                   {932, u"ANSI/OEM - Japanese Shift-JIS"},
                                   {936, u"ANSI/OEM - Simplified Chinese GBK"},
                                   {949, u"ANSI/OEM - Korean"},
                                   {950, u"ANSI/OEM - Traditional Chinese Big5"},
                                   {1026, u"IBM EBCDIC - Turkish (Latin-5)"},
                                   {1200, u"UTF-16"},
                                   {1201, u"UTF-16, big-endian"},
                                   {1250, u"ANSI - Central Europe"},
                                   {1251, u"ANSI - Cyrillic"},
                                   {1252, u"ANSI - Latin I"},
                                   {1253, u"ANSI - Greek"},
                                   {1254, u"ANSI - Turkish"},
                                   {1255, u"ANSI - Hebrew"},
                                   {1256, u"ANSI - Arabic"},
                                   {1257, u"ANSI - Baltic"},
                                   {1258, u"ANSI/OEM - Viet Nam"},
                                   {1361, u"Korean - Johab"},
                                   {10000, u"MAC - Roman"},
                                   {20127, u"US-ASCII"},
                                   {20866, u"Russian - KOI8"},
                                   {21866, u"Ukrainian - KOI8-U"},
                                   {28591, u"ISO 8859-1 Latin I"},
                                   {28592, u"ISO 8859-2 Central Europe"},
                                   {28593, u"ISO 8859-3 Latin 3"},
                                   {28594, u"ISO 8859-4 Baltic"},
                                   {28595, u"ISO 8859-5 Cyrillic"},
                                   {28596, u"ISO 8859-6 Arabic"},
                                   {28597, u"ISO 8859-7 Greek"},
                                   {28598, u"ISO 8859-8 Hebrew: Visual Ordering"},
                                   {28599, u"ISO 8859-9 Latin 5"},
                                   {28605, u"ISO 8859-15 Latin 9"},
                                   {65000, u"UTF-7"},
                                   {65001, u"UTF-8"}};

}  // namespace

std::vector<int> TUnicodeUtils::GetCodePages() {
  std::vector<int> numbers;
  for (const TCodePage& codePage : CodePages) numbers.push_back(codePage.Number);
  return numbers;
}

QString TUnicodeUtils::CodePageToString(int codePage) {
  const auto found = std::ranges::find(CodePages, codePage, &TCodePage::Number);
  return found == std::end(CodePages) ? u"unknown"_s : found->Name.toString();
}

}  // namespace Tarvo
