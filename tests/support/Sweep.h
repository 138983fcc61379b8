#pragma once
#include <gtest/gtest.h>

#include <cstdlib>

namespace test {

// The steps at which a test disturbs something: every `usual`-th, as one run after another takes them all by its seed.
// KESTRUM_SWEEP_STRIDE=1 takes them all at once.
//
//   for (int at = sweep.first; !IsOver(); at += sweep.stride)
struct Sweep {
  explicit Sweep(int usual) {
    const char* wanted = std::getenv("KESTRUM_SWEEP_STRIDE");
    stride = wanted ? std::atoi(wanted) : usual;
    first = testing::UnitTest::GetInstance()->random_seed() % stride;
  }
  int first, stride;
};

}  // namespace test
