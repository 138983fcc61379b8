/*
 * Checks the time helpers: conversion between dates and Unix time stamps, the stopwatch value, and
 * the ending of a cancel source. The time stamp tests share a fixture that fixes the process's
 * time zone, because their expected values depend on local time. The stopwatch and cancel tests
 * need no zone and stand on their own.
 */
#include <cstdlib>
#include <ctime>

#include "engine/core/Exception.h"
#include "foundation/plainkit/CancellationTokenSourceExtensions.h"
#include "foundation/plainkit/TimeUtil.h"
#include "foundation/plainkit/ValueStopwatch.h"

namespace plainkit_test {
using namespace Plainkit;
using rt::DateTime;
using rt::DateTimeKind;
using rt::TimeSpan;

// Puts the device eight hours east of Greenwich.
class TimeStamps : public testing::Test {
 protected:
  // In a POSIX zone text the number counts hours west of Greenwich, so eight hours east is written
  // as -8.
  void SetUp() override { SetZone("CST-8"); }
  void TearDown() override { SetZone(nullptr); }
  static void SetZone(const char* zone) {
    if (zone)
      setenv("TZ", zone, 1);
    else
      unsetenv("TZ");
    // The C library takes up a changed TZ only here, so this must follow both branches.
    tzset();
  }
};

TEST_F(TimeStamps, CountFromTheEpochAndWrapBeforeIt) {
  DateTime epoch = DateTime::UnixEpoch();
  EXPECT_EQ(TimeUtil::TimeStampToString(epoch), "0");
  DateTime later = epoch + TimeSpan::FromMilliseconds(1999);
  // Whole seconds only: 1999 ms counts as 1, not 2.
  EXPECT_EQ(TimeUtil::ToTimeStamp(later), 1u);
  EXPECT_EQ(TimeUtil::TimeStampToStringMill(later), "1999");
  // The fraction is cut towards zero before the wrap: -1.5 becomes -1, which is 2^32 - 1 unsigned.
  // Rounding down would give -2 and 4294967294.
  EXPECT_EQ(TimeUtil::ToTimeStamp(epoch - TimeSpan::FromSeconds(1.5)), 4294967295u);
  EXPECT_EQ(TimeUtil::ToTimeStampMill(epoch - TimeSpan::FromMilliseconds(1.5)), 18446744073709551615u);
  // A date built without a kind is read as local time, and 08:00 here is midnight in Greenwich.
  EXPECT_EQ(TimeUtil::ToTimeStamp(DateTime(1970, 1, 1, 8)), 0u);
}

TEST_F(TimeStamps, GiveTheDevicesTimeBack) {
  DateTime morning(1970, 1, 1, 8, 0, 1);
  for (const DateTime& time : {TimeUtil::FromTimeStamp(1), TimeUtil::FromTimeStampMill(1000),
                               TimeUtil::TimeStampFromString(" 1 "), TimeUtil::TimeStampFromStringMill("1000")}) {
    EXPECT_EQ(time, morning);
    EXPECT_EQ(time.GetKind(), DateTimeKind::Local);
  }
  EXPECT_THROW(TimeUtil::TimeStampFromString("soon"), rt::FormatException);
  // 2^32, one more than a 32-bit stamp can hold.
  EXPECT_THROW(TimeUtil::TimeStampFromString("4294967296"), rt::OverflowException);
  EXPECT_THROW(TimeUtil::FromTimeStampMill(300'000'000'000'000), rt::ArgumentOutOfRangeException);
  // Cast to a signed number this would be -1, a valid moment just before the epoch, so it is
  // checked apart from the merely large value.
  EXPECT_THROW(TimeUtil::FromTimeStampMill(UINT64_MAX), rt::ArgumentOutOfRangeException);
}

TEST(ValueStopwatches, RunOnceStarted) {
  EXPECT_TRUE(ValueStopwatch().IsInvalid());
  EXPECT_THROW(ValueStopwatch().GetElapsedTicks(), rt::InvalidOperationException);
  auto stopwatch = ValueStopwatch::StartNew();
  timespec pause{0, 2'000'000};
  nanosleep(&pause, nullptr);
  // The pause is 2,000,000 ns, so 2 ms is a firm lower bound. The upper one is wide, to bear a
  // slow machine and still catch a wrong unit.
  EXPECT_GE(stopwatch.GetElapsed(), TimeSpan::FromMilliseconds(2));
  EXPECT_LT(stopwatch.GetElapsed(), TimeSpan::FromSeconds(60));
}

TEST(CancelSources, EndInOneCall) {
  Terminate(nullptr);
  auto source = rt::New<rt::CancelSource>();
  int calls = 0;
  source->GetToken().Register([&] { ++calls; });
  Terminate(source);
  // The second call meets a source that is already disposed: it must neither throw nor run the
  // callback again.
  Terminate(source);
  EXPECT_EQ(calls, 1);
  EXPECT_THROW(source->GetToken(), rt::ObjectDisposedException);
}

}  // namespace plainkit_test
