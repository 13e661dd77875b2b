#pragma once

#include <memory>

namespace Tarvo {

class TKQAction;
class TKQProject;

// The project that the host has open, also for an action of a project that is included somewhere below it.
std::shared_ptr<TKQProject> GetOutermostProject(const TKQAction& action);

}  // namespace Tarvo
