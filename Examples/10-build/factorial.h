#pragma once

inline int Factorial(int n) { return n < 2 ? 1 : n * Factorial(n - 1); }
