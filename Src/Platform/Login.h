// What the shared library around PAM offers (Src/Bridges/Login).
#pragma once

#include <cstddef>

extern "C" {

// Whether the user may log in with the password; the reason, if not. The host must be root.
using TTarvoCheckLogin = bool(const char* user, const char* password, char* reason, size_t reasonSize);
TTarvoCheckLogin TarvoCheckLogin;
}
