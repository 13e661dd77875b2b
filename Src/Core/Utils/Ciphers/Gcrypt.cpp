#include "Utils/Ciphers/Gcrypt.h"

#include <gcrypt.h>

namespace Tarvo {

void StartGcrypt() {
  static const bool started = [] {
    if (gcry_control(GCRYCTL_INITIALIZATION_FINISHED_P)) return true;  // by another library of the process
    gcry_check_version(nullptr);
    gcry_control(GCRYCTL_DISABLE_SECMEM, 0);
    gcry_control(GCRYCTL_INITIALIZATION_FINISHED, 0);
    return true;
  }();
  static_cast<void>(started);
}

}  // namespace Tarvo
