#pragma once

#include "PlugIns/DotNetFramework/Compilers/ProjectTools.h"

namespace Tarvo {

// Finds the assemblies that a project of Visual Studio refers to, or has them made for type libraries, and
// adds them to the references of the action.
class TProjectReferences {
 public:
  TProjectReferences(TKQManagedCompilerAction& action, const TProjectPlaces& places, TProjectTools& tools,
                     TDotNetVSVersion version)
      : FAction(action), FPlaces(places), FTools(tools), FVersion(version) {}

  void Add(const TXMLNode& reference);  // raises EFailAction when it leads nowhere

 private:
  QString FindAssembly(const TXMLNode& reference) const;
  bool HasCopy(const TXMLNode& reference, const QString& assembly) const;
  QString FindAssemblyOfProject(const TXMLNode& reference) const;
  QString ResolveProjReferenceEvent(const QString& assembly) const;
  void AddWrapper(const TXMLNode& reference);

  TKQManagedCompilerAction& FAction;
  const TProjectPlaces& FPlaces;
  TProjectTools& FTools;
  const TDotNetVSVersion FVersion;
};

}  // namespace Tarvo
