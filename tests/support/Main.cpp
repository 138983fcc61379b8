#include <gtest/gtest.h>

#include "engine/core/Module.h"
#include "engine/core/StateReset.h"
#include "tests/support/LogCapture.h"
#include "tests/support/OtherProcess.h"

namespace {

struct FreshState : testing::EmptyTestEventListener {
  // These two are made on first use, and would count as left behind by whichever test comes first.
  void OnTestStart(const testing::TestInfo&) override {
    rt::GetLogHandler();
    rt::Module::Platform();
  }
  void OnTestEnd(const testing::TestInfo&) override {
    rt::LogCapture quiet;
    rt::StateReset::RunAll();
  }
};

}  // namespace

int main(int argc, char** argv) {
  test::OtherProcess::AwaitStart();
  testing::InitGoogleTest(&argc, argv);
  testing::UnitTest::GetInstance()->listeners().Append(new FreshState);
  return RUN_ALL_TESTS();
}
