#pragma once

#include "PlugIns/DotNetFramework/Compilers/ManagedCompilerAction.h"

namespace Tarvo {

enum class TDotNetVSVersion { vs2002, vs2003, vsInvalid };

// Where a project has its files. Paths are the host's; the folders exist and end with a separator.
struct TProjectPlaces {
  QString ProjectFolder, OutputFolder;
  QString ObjectFolder;  // for what is made on the way
  QString AssemblyFile;  // the name of the file that the compiler writes
  QString KeyFile;       // may be empty
};

// Runs the tools of the SDK that prepare what a project needs besides its sources: resources, licences, and
// assemblies by which it uses type libraries. What they make goes into the options of the action.
//
// Whatever fails, raises EFailAction.
class TProjectTools {
 public:
  TProjectTools(TKQManagedCompilerAction& action, const TProjectPlaces& places)
      : FAction(action), FPlaces(places) {}

  // References to type libraries.
  void GenerateInterop(const TXMLNode& reference);
  void GenerateAxInterop(const TXMLNode& reference);  // writes two assemblies, which the caller refers to
  static QString GetPrimaryInterop(TDotNetVSVersion version, const TXMLNode& reference);  // may be empty

  // Resources. The compiler for them is looked up first.
  void FindResgen();
  void ProcessVSEmbeddedResource(const TXMLNode& file);
  void ProcessResx(const QString& resource);
  void ProcessFormResx(const QString& resource, const QString& sourceFile);  // of the class in that source

 private:
  static QString GetTypeLib(const TXMLNode& reference);
  QString FindTypeLibrary(const QString& name, const TXMLNode& reference) const;
  void RunInteropTool(const QString& tool, const QString& folder, TCommandLine& line) const;

  void CompileResx(const QString& source, const QString& name);
  void ProcessLicx(const QString& licenses);
  void AddLicenses(const QString& licenses, TCommandLine& line) const;

  int Run(const QString& program, const QString& folder, const TCommandLine& line,
          IStdIOCallback& output) const;

  TKQManagedCompilerAction& FAction;
  const TProjectPlaces& FPlaces;
  QString FResgen;
};

}  // namespace Tarvo
