#pragma once

#include "ProjectObjects/ProjectObject.h"
#include "ProjectObjects/TypeRegistry.h"
#include "Utils/XML/XML.h"

namespace Tarvo {

// A named XML document of a project. The project stores the name alone; the document and the path of its file
// belong to the run.
class TKQXMLObject : public TProjectObject {
 public:
  static void Describe(TClass<TKQXMLObject, TProjectObject>& c);
  QString GetCategory() const override { return u"XMLObject"_s; }

  std::shared_ptr<TXMLDocument> GetXMLObject() const { return FXMLObject.Get(); }  // none until it is set
  void SetXMLObject(std::shared_ptr<TXMLDocument> document) { FXMLObject.Set(std::move(document)); }
  QString GetSourceFile() const { return FSourceFile.Get(); }
  void SetSourceFile(const QString& fileName) { FSourceFile.Set(fileName); }

 private:
  TGuarded<std::shared_ptr<TXMLDocument>> FXMLObject;
  TGuarded<QString> FSourceFile;
};

TTypeRegistry<TKQXMLObject>& XMLObjectTypeRegistry();

}  // namespace Tarvo
