// The escaping of texts that all XML files of the engine share.
#pragma once

#include <QString>

namespace Tarvo {

bool IsXMLCharacter(QChar character);
QString StripInvalidXML(const QString& text);  // every character that XML does not allow becomes a blank

// For a CDATA section, nothing but its end mark is changed.
QString EscapeForXML(const QString& text, bool escapeQuotes, bool forCData);
QString UnEscapeForXML(const QString& text);  // undoes one escaping; all line breaks become CR LF

// Every LF without a CR before it gets one.
QString NormaliseLineBreaks(const QString& text);

}  // namespace Tarvo
