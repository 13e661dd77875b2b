#include "Platform/Login.h"

#include <cstdio>
#include <cstdlib>
#include <cstring>

#include <security/pam_appl.h>

namespace {

// Answers what is asked without an echo: the password.
int Answer(int count, const pam_message** questions, pam_response** answers, void* password) {
  *answers = static_cast<pam_response*>(calloc(size_t(count), sizeof(pam_response)));
  if (!*answers) return PAM_BUF_ERR;
  for (int i = 0; i < count; ++i)
    if (questions[i]->msg_style == PAM_PROMPT_ECHO_OFF)
      (*answers)[i].resp = strdup(static_cast<const char*>(password));
  return PAM_SUCCESS;
}

}  // namespace

bool TarvoCheckLogin(const char* user, const char* password, char* reason, size_t reasonSize) {
  const pam_conv conversation{Answer, const_cast<char*>(password)};
  pam_handle_t* login = nullptr;
  int result = pam_start("tarvo", user, &conversation, &login);
  if (result == PAM_SUCCESS) result = pam_authenticate(login, PAM_SILENT);
  if (result == PAM_SUCCESS) result = pam_acct_mgmt(login, PAM_SILENT);
  if (result != PAM_SUCCESS) snprintf(reason, reasonSize, "%s", pam_strerror(login, result));
  if (login) pam_end(login, result);
  return result == PAM_SUCCESS;
}
