#pragma once

#include <QString>

namespace Tarvo {

class TKQManagedCompilerAction;

// Puts what a project says into the options of the action that compiles it, and prepares what the compiler
// needs besides the sources: references, resources, licences and folders. Raises EFailAction.
void LoadProjectFile(TKQManagedCompilerAction& action, const QString& projectFile);

}  // namespace Tarvo
