// The XML dialect of older projects, which is still the one of exports. It names objects by their classes and
// keeps their identifiers:
//
//   <TRXML>
//     <Object Class="TKQProject" XMLID="{...}">
//       <Property name="Name" type="string" MultiValue="0">Build</Property>
//       <Object Class="TVariable" XMLID="{...}">
#pragma once

#include <memory>

#include "Utils/XML/XML.h"

namespace Tarvo {

class TSerializableObject;

// Writes one object after the other, each with all below it.
class TTRXMLWriter {
 public:
  TTRXMLWriter();
  void WriteObject(TSerializableObject& object);
  const TXMLDocument& GetXMLDocument() const { return FDocument; }
  TXMLDocument TakeXMLDocument() { return std::move(FDocument); }

 private:
  TXMLDocument FDocument;
};

// Reads them in the same order.
class TTRXMLReader {
 public:
  explicit TTRXMLReader(const TXMLDocument& document);
  // None behind the last one, and where its class is not registered. What is to become a part of a project,
  // such as a copied action, needs that as its root object; a project is its own.
  std::shared_ptr<TSerializableObject> ReadObject(const std::shared_ptr<TSerializableObject>& root = nullptr);

 private:
  TXMLNode FNext;
};

}  // namespace Tarvo
