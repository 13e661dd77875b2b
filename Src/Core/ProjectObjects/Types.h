// Enumerations of file sets and their filters. Projects and scripts hold them, so their order is fixed.
#pragma once

namespace Tarvo {

enum class TFileSetSorting { fsNone, fsNameNatural, fsNameASCII, fsSize, fsDate };
enum class TFileSetQuoteType { qtDouble, qtSingle, qtNone };
enum class TFileSetSepType {
  spCRLF,
  spCR,
  spLF,
  spComma,
  spSpace,
  spTab,
  spColon,
  spSemiColon,
  spOther,
  spNone
};

enum class TFilterWhen { swBefore, swAfter, swEqual };
enum class TFileDateAttrib { daCreated, daModified, daAccessed };
enum class TSizeCompare { scLess, scMore, scEqual };
enum class TFileSizeUnits { fsuBytes, fsuKBs, fsuMBs, fsuGBs };

}  // namespace Tarvo
