// Bytes as text, and back, in the forms of RFC 4648.
#pragma once

#include <QByteArray>
#include <QIODevice>

namespace Tarvo {

// One such form. Every symbol stands for so many bits; the padded text has a multiple of so many symbols.
struct TCodeBaseX {
  QByteArrayView Alphabet;
  int Bits = 0;
  int PaddingBlock = 0;  // 0 when the form is never padded
};

inline constexpr TCodeBaseX KDBase16 = {"0123456789ABCDEF", 4, 0};
inline constexpr TCodeBaseX KDBase32 = {"ABCDEFGHIJKLMNOPQRSTUVWXYZ234567", 5, 8};
inline constexpr TCodeBaseX KDBase64 = {"ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/", 6,
                                        4};
inline constexpr TCodeBaseX KDBase64URL = {"ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-_",
                                           6, 4};

// What encoded text has besides its symbols.
struct TCodeBaseXLayout {
  bool Padded = false;       // with "=" up to the padding block
  qsizetype LineLength = 0;  // a line break between so many symbols, unless it is 0
};

QByteArray KDEncodeBaseX(const TCodeBaseX& code, QByteArrayView bytes, TCodeBaseXLayout layout = {});
// Line breaks are skipped; any other character outside the alphabet ends the text.
QByteArray KDDecodeBaseX(const TCodeBaseX& code, QByteArrayView text);

// The same for all that follows in a stream. They answer how many bytes they have written.
qint64 KDEncodeBaseX(const TCodeBaseX& code, QIODevice& input, QIODevice& output,
                     TCodeBaseXLayout layout = {});
qint64 KDDecodeBaseX(const TCodeBaseX& code, QIODevice& input, QIODevice& output);
qint64 KDEncodeBaseXFile(const TCodeBaseX& code, const QString& path, QIODevice& output,
                         TCodeBaseXLayout layout = {});

// How many bytes the text of so many bytes takes.
qsizetype KDCalcRequireOutputMemory(const TCodeBaseX& code, qsizetype byteCount,
                                    TCodeBaseXLayout layout = {});

}  // namespace Tarvo
