/*
 * Checks that download options refuse requests that contradict themselves, and that two requests
 * are compared in two ways: by content alone, or by content and mode together.
 */
#include <gtest/gtest.h>

#include "engine/core/Exception.h"
#include "sub-apps/sub-app-system/super-download/DownloadOptions.h"

namespace download_options_test {
using namespace Kestrum::Nimbo::SubAppSys;
using SuperDownload::DownloadOptions;
constexpr auto Automatic = SubAppDownloadMode::Automatic;
constexpr auto Manual = SubAppDownloadMode::Manual;

TEST(DownloadOptions, RefusesContradictions) {
  EXPECT_THROW(DownloadOptions::ForSubApp("", false, Manual), rt::ArgumentNullException);
  EXPECT_THROW(DownloadOptions::ForSegments("hall", {}, Manual), rt::InvalidOperationException);
  EXPECT_THROW(rt::New<DownloadOptions>("hall", true, Manual, true, std::vector<std::string>{"a"}, std::nullopt,
                                        std::nullopt, SegmentsDownloadPolicy::None),
               rt::InvalidOperationException);
  // With true as the second argument a narrower policy does not stand: Minimal goes in and All
  // comes out.
  EXPECT_EQ(DownloadOptions::ForSubApp("hall", true, Manual, {}, {}, SegmentsDownloadPolicy::Minimal)
                ->GetSegmentsDownloadPolicy(),
            SegmentsDownloadPolicy::All);
}

TEST(DownloadOptions, MatchByContentAndByManner) {
  auto ask = [](std::vector<std::string> segments, SubAppDownloadMode mode) {
    return DownloadOptions::ForSegments("hall", std::move(segments), mode);
  };
  auto first = ask({"b", "a"}, Manual);
  // The order of the segments does not count, so b, a equals a, b.
  EXPECT_TRUE(first->Matches(ask({"a", "b"}, Manual)));
  // Another mode breaks the full match but leaves the content equal.
  EXPECT_FALSE(first->Matches(ask({"a", "b"}, Automatic)));
  EXPECT_TRUE(first->ContentMatches(ask({"a", "b"}, Automatic)));
  EXPECT_FALSE(first->ContentMatches(ask({"a"}, Manual)));
  EXPECT_FALSE(first->ContentMatches(nullptr));

  auto chained = ask({"a", "b"}, Manual);
  chained->CorrelateOptions = DownloadOptions::ForSubApp("yard", false, Manual);
  // Correlated options are part of the content, whichever side has them.
  EXPECT_FALSE(first->ContentMatches(chained));
  EXPECT_FALSE(chained->ContentMatches(first));
  // A second object with the same values is enough, as the comparison goes by content and not by
  // identity.
  first->CorrelateOptions = DownloadOptions::ForSubApp("yard", false, Manual);
  EXPECT_TRUE(first->ContentMatches(chained));
}

}  // namespace download_options_test
