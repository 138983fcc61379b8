/*
 * Checks the byte formatting at its unit borders and the full report against the values of the
 * test device.
 */
#include "foundation/union-sampler/SystemInfo.h"

namespace Kestrum::Zaziv::Sampler {

TEST(SystemInfo, BytesInTheLargestUnitThatFits) {
  // 1023 is the last count shown in bytes, 1536 needs a decimal, 3221225472 is 3 * 2^30, and 2^60
  // reaches the last unit.
  for (auto [bytes, text] : std::initializer_list<std::pair<int64_t, const char*>>{{0, "0 B"},
                                                                                   {1023, "1023 B"},
                                                                                   {1536, "1.5 KB"},
                                                                                   {1 << 20, "1 MB"},
                                                                                   {3221225472, "3 GB"},
                                                                                   {int64_t{1} << 60, "1 EB"}}) {
    EXPECT_EQ(SystemInfo::GetBytesReadable(bytes), text);
  }
}

TEST(SystemInfo, ReportsEverySection) {
  std::string detail = SystemInfo::GetDetail();
  // The line breaks at both ends make a part match a whole line, so extra text after a value fails
  // too. The first heading has no line break before it.
  for (const char* part :
       {"==System==", "\nReachability: WiFi\n", "\nResolution: 1280x720\n", "\nRender Textures: Yes (8\n",
        "\nQuality Level: High (2)\n", "\nGravity: (0.00, -9.81, 0.00)\n"}) {
    EXPECT_NE(detail.find(part), std::string::npos) << part << " in\n" << detail;
  }
}

}  // namespace Kestrum::Zaziv::Sampler
