// Types of actions that the package brings without offering them. A host that wants them, as the tests do,
// calls RegisterOtherTools after it has loaded the package.

namespace Tarvo {}

// Each family of tools registers its types, with their pages, in a function that is called here.
extern "C" void RegisterOtherTools() {}
