// What the system's signals do to this process.
#pragma once

namespace Tarvo::Platform {

// Makes errors of what would end the process (a pipe that nobody reads any more, a file above the limit of
// its size), and lets programs leave their exit codes, even when whoever started the process did not want
// them. Handlers of the host stay.
void PrepareSignals();

}  // namespace Tarvo::Platform
