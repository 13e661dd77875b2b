// The XML format of projects:
//
//   <?xml version="1.0" encoding="UTF-16"?>
//   <orvane>
//     <project>
//       <name>Build</name>
//       <variable>
//         <defaultvalue>
//           <![CDATA[C:\out dir]]>
//         </defaultvalue>
//       </variable>
//     </project>
//   </orvane>
#pragma once

#include <memory>

#include "Serialization/TextPosition.h"
#include "Utils/XML/XML.h"

namespace Tarvo {

class TSerializableObject;

// Makes a document of a project, or of any other object with all below it.
class TXMLWriter {
 public:
  static TXMLDocument WriteRootObject(TSerializableObject& root);
};

// Makes the objects of a document.
class TXMLReader {
 public:
  // None when the document holds none. A document of another kind raises.
  static std::shared_ptr<TSerializableObject> Deserialize(const TXMLDocument& document);
};

// The text of a value in all formats that are XML. It is escaped once more than XML asks for. An element in
// it is reported.
void WriteXMLText(TXMLNode element, const QString& text, bool asCData);
QString ReadXMLText(const TXMLNode& element);

void ReportStrayText(const TXMLNode& object);  // between the members
// For a value that the object does not have. Older projects have an empty element for each object that a
// property refers to, which stands among the children: nothing is lost with it.
void ReportUnknownElement(const TSerializableObject& object, const QString& name, const TXMLNode& element);

TTextPosition GetPlace(const TXMLNode& node);  // in its file, for messages

}  // namespace Tarvo
