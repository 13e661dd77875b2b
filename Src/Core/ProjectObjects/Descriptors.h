// What references in texts can name of a project's objects. The finders belong to TRootDescriptorFactory.
#pragma once

#include "VariableLookup/Descriptor.h"

namespace Tarvo {

class IKQProject;

// %VERSION%           a property set as text
// %VERSION.Major%     one of its values
std::shared_ptr<IDescriptor> FindPropertySet(IKQProject& project, QStringView name);

// %FILES%                          the paths, each on a line
// %FILES.Count%  %FILES.IsEmpty%
// %FILES.AllFiles%                 in the quotes and with the separator that the file set has
// %FILES.AllFiles(none, crlf)%     with others; %FILES.AllFiles:quote=none:sep=crlf% is the older form
// %FILES.File(0)%                  the first path
// %FILES.File(0, double)%          in quotes; the older form is %FILES.File0:quote=double%
std::shared_ptr<IDescriptor> FindFileSet(IKQProject& project, QStringView name);

// %KQTriggerFiles%                   the file from which the list comes
// %KQTriggerFiles.Count%
// %KQTriggerFiles.File(0).UserName%  and FileName, Action, Comment
std::shared_ptr<IDescriptor> FindTriggerFiles(IKQProject& project, QStringView name);

}  // namespace Tarvo
