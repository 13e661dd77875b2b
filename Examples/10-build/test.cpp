#include <cstdio>

#include "factorial.h"

int main() {
  const int expected[] = {1, 1, 2, 6, 24};
  int failures = 0;
  for (int i = 0; i < 5; ++i) {
    if (Factorial(i) == expected[i]) continue;
    std::printf("%d! is %d, not %d\n", i, Factorial(i), expected[i]);
    ++failures;
  }
  std::printf("%d tests, %d failures\n", 5, failures);
  return failures > 0;
}
