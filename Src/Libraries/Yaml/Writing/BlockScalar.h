// Texts of several lines in the form that keeps them readable: a header and the lines below it.
#pragma once

#include "Utils/StringList.h"
#include "Yaml/Options.h"

namespace Tarvo::Yaml {

struct TBlockScalar {
  QString Header;  // "|" or ">", with what a reader must know
  int Indent = 0;  // of the lines, below the key or dash
  TStringList Lines;
};

// Only a text with line breaks, some text, and no character that needs an escape. A reader would lose a CR.
bool CanBeBlockScalar(const QString& text);

TBlockScalar MakeBlockScalar(const QString& text, const TYAMLEmitOptions& options);

}  // namespace Tarvo::Yaml
