#include "Utils/ForHosts/CodeBaseX.h"

#include <array>

#include "Utils/Streams.h"

namespace Tarvo {

namespace {

constexpr qsizetype PieceSize = 65536;

qsizetype PaddingOf(const TCodeBaseX& code, qsizetype symbolCount) {
  return code.PaddingBlock == 0 ? 0
                                : (code.PaddingBlock - symbolCount % code.PaddingBlock) % code.PaddingBlock;
}

// Encodes bytes that come in pieces.
class TEncoder {
 public:
  TEncoder(const TCodeBaseX& code, TCodeBaseXLayout layout) : FCode(code), FLayout(layout) {}

  void Encode(QByteArrayView bytes, QByteArray& text) {
    for (const char byte : bytes) {
      FPending = FPending << 8 | quint8(byte);
      FPendingBits += 8;
      while (FPendingBits >= FCode.Bits) {
        FPendingBits -= FCode.Bits;
        AddSymbol(FPending >> FPendingBits, text);
      }
    }
  }

  void Finish(QByteArray& text) {
    if (FPendingBits > 0) AddSymbol(FPending << (FCode.Bits - FPendingBits), text);
    if (FLayout.Padded) text.append(PaddingOf(FCode, FSymbolCount), '=');
  }

 private:
  void AddSymbol(quint32 bits, QByteArray& text) {
    if (FLayout.LineLength > 0 && FSymbolCount > 0 && FSymbolCount % FLayout.LineLength == 0) text += "\r\n";
    text += FCode.Alphabet[bits & ((1U << FCode.Bits) - 1)];
    ++FSymbolCount;
  }

  const TCodeBaseX& FCode;
  const TCodeBaseXLayout FLayout;
  quint32 FPending = 0;
  int FPendingBits = 0;
  qsizetype FSymbolCount = 0;
};

// Decodes text that comes in pieces.
class TDecoder {
 public:
  explicit TDecoder(const TCodeBaseX& code) : FBits(code.Bits) {
    FValues.fill(-1);
    for (qsizetype i = 0; i < code.Alphabet.size(); ++i) FValues[quint8(code.Alphabet[i])] = qint16(i);
  }

  void Decode(QByteArrayView text, QByteArray& bytes) {
    for (const char symbol : text) {
      if (FEnded) return;
      if (symbol == '\r' || symbol == '\n') continue;
      const int value = FValues[quint8(symbol)];
      FEnded = value < 0;
      if (!FEnded) AddBits(value, bytes);
    }
  }

 private:
  void AddBits(int value, QByteArray& bytes) {
    FPending = FPending << FBits | quint32(value);
    FPendingBits += FBits;
    if (FPendingBits < 8) return;
    FPendingBits -= 8;
    bytes += char(FPending >> FPendingBits);
  }

  std::array<qint16, 256> FValues;
  const int FBits;
  quint32 FPending = 0;
  int FPendingBits = 0;
  bool FEnded = false;
};

}  // namespace

QByteArray KDEncodeBaseX(const TCodeBaseX& code, QByteArrayView bytes, TCodeBaseXLayout layout) {
  QByteArray text;
  text.reserve(KDCalcRequireOutputMemory(code, bytes.size(), layout));
  TEncoder encoder(code, layout);
  encoder.Encode(bytes, text);
  encoder.Finish(text);
  return text;
}

QByteArray KDDecodeBaseX(const TCodeBaseX& code, QByteArrayView text) {
  QByteArray bytes;
  bytes.reserve(text.size() * code.Bits / 8);
  TDecoder(code).Decode(text, bytes);
  return bytes;
}

qint64 KDEncodeBaseX(const TCodeBaseX& code, QIODevice& input, QIODevice& output, TCodeBaseXLayout layout) {
  TEncoder encoder(code, layout);
  qint64 written = 0;
  const auto write = [&](const QByteArray& text) {
    WriteBytes(output, text);
    written += text.size();
  };
  ReadPieces(input, PieceSize, [&](const QByteArray& piece) {
    QByteArray text;
    encoder.Encode(piece, text);
    write(text);
  });
  QByteArray end;
  encoder.Finish(end);
  write(end);
  return written;
}

qint64 KDDecodeBaseX(const TCodeBaseX& code, QIODevice& input, QIODevice& output) {
  TDecoder decoder(code);
  qint64 written = 0;
  ReadPieces(input, PieceSize, [&](const QByteArray& piece) {
    QByteArray bytes;
    decoder.Decode(piece, bytes);
    WriteBytes(output, bytes);
    written += bytes.size();
  });
  return written;
}

qint64 KDEncodeBaseXFile(const TCodeBaseX& code, const QString& path, QIODevice& output,
                         TCodeBaseXLayout layout) {
  return KDEncodeBaseX(code, *OpenForReading(path), output, layout);
}

qsizetype KDCalcRequireOutputMemory(const TCodeBaseX& code, qsizetype byteCount, TCodeBaseXLayout layout) {
  const qsizetype symbolCount = (8 * byteCount + code.Bits - 1) / code.Bits;
  const qsizetype lineBreaks =
      layout.LineLength > 0 && symbolCount > 0 ? (symbolCount - 1) / layout.LineLength : 0;
  return symbolCount + (layout.Padded ? PaddingOf(code, symbolCount) : 0) + 2 * lineBreaks;
}

}  // namespace Tarvo
