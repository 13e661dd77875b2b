#include "Platform/Stack.h"

#include <pthread.h>

namespace Tarvo::Platform {

namespace {

const char* FindEnd() {
  pthread_attr_t attributes;
  if (pthread_getattr_np(pthread_self(), &attributes) != 0) return nullptr;
  void* begin = nullptr;
  size_t size = 0;
  pthread_attr_getstack(&attributes, &begin, &size);
  pthread_attr_destroy(&attributes);
  return static_cast<const char*>(begin);
}

}  // namespace

size_t GetStackLeft() {
  thread_local const char* const end = FindEnd();  // stacks grow downwards
  return size_t(static_cast<const char*>(__builtin_frame_address(0)) - end);
}

}  // namespace Tarvo::Platform
