#include "sub-apps/sub-app-system/integrity-checking/SubAppIntegrityChecker.h"

#include "engine/core/Exception.h"
#include "foundation/core3d/CoreObject.h"
#include "foundation/core3d/CoreTimer.h"
#include "tests/support/TempAppFolders.h"
#include "tests/support/TestLoop.h"

namespace sub_app_integrity_checker_test {
using namespace Kestrum::Nimbo::SubAppSys::IntegiryChecking;
using namespace Kestrum::Zaziv::Core3D;

// The counter is mutable because IsDone is const, yet must record that it was asked.
class Check : public rt::Object, public ICheckProcess {
  RT_LOCAL_OBJECT(Check)
  explicit Check(std::string appId) : appId(std::move(appId)) {}
  const std::string& GetAppId() const override { return appId; }
  float GetProgress() const override { return 0; }
  bool IsDone() const override { return ++questions, isDone; }
  int32_t GetNumFileRepaired() const override { return 0; }
  std::exception_ptr GetException() const override { return nullptr; }
  void Stop() override {}
  const std::string appId;
  bool isDone = false;
  mutable int questions = 0;
};

class Provider : public rt::Object, public ICheckProvider {
  RT_LOCAL_OBJECT(Provider)
  rt::Ref<ICheckProcess> CreateChecker(const std::string& appId) override {
    // An id for which no check can be made, so that the test sees Check throw instead of handing
    // out null.
    if (appId == "none") return nullptr;
    return rt::New<Check>(appId);
  }
};

TEST(SubAppIntegrityChecker, RunsOneCheckForEachSubApp) {
  test::TempAppFolders folders;
  rt::TestLoop loop;
  CoreObject::Initialize();
  // No provider is set at this point, which must raise the same exception as a provider that
  // returns null.
  EXPECT_THROW(SubAppIntegrityChecker::Check("hall"), rt::NullReferenceException);
  SubAppIntegrityChecker::SetCheckProvider(rt::New<Provider>());
  EXPECT_THROW(SubAppIntegrityChecker::Check("none"), rt::NullReferenceException);

  auto hall = rt::Cast<Check>(SubAppIntegrityChecker::Check("hall"));
  auto yard = rt::Cast<Check>(SubAppIntegrityChecker::Check("yard"));
  EXPECT_NE(hall, yard);
  // The check for hall is not done yet, so letting time pass must not replace it.
  loop.Pass(1.5);
  EXPECT_EQ(SubAppIntegrityChecker::Check("hall"), hall);
  hall->isDone = true;
  // The loop has to run before the next request, so that the checker can ask, learn that hall is
  // done and let go of it.
  loop.Pass(1.1);
  EXPECT_NE(SubAppIntegrityChecker::Check("hall"), hall);

  // Nobody asks any more, neither after the end nor after a reset.
  SubAppIntegrityChecker::ClearEverything();
  // The check for yard never ended. If asking went on after the reset, this count would rise
  // during the pass below.
  int questions = yard->questions;
  loop.Pass(2);
  EXPECT_EQ(yard->questions, questions);
}

}  // namespace sub_app_integrity_checker_test
