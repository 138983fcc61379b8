#include <gtest/gtest.h>

#include "engine/files/File.h"
#include "engine/files/MemoryStream.h"
#include "saving/stowbin-hybrid/StowbinSerializer.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TempAppFolders.h"
#include "world/simworld/swmp/Library.h"
#include "world/simworld/swmp/NimboLibrarySettings.h"

namespace Kestrum::Nimbo::SimWorld::SWMP {
namespace {

using Bytes = std::vector<uint8_t>;

// The archive with the one key "g#k", whose entry maps the property "p" to the byte 1.
const Bytes kArchive = {0x53, 0x57, 0x4D, 0x50, 0x41, 0,    0x17, 0,    0,    0,    1,    0,    0,
                        0,    0xFC, 0xFF, 0xFF, 0xFF, 3,    0,    0,    0,    0x67, 0x23, 0x6B, 0,
                        0,    0,    0,    0x12, 0,    0,    0,    1,    0,    0,    0,    0xFE, 0xFF,
                        0xFF, 0xFF, 1,    0,    0,    0,    0x70, 1,    0,    0,    0,    1};

// Returns "property=byte" of what the call gives, or the messages of what it throws.
template <class F>
std::string ResultOf(F call) {
  try {
    std::optional<DataMap> data = call();
    if (!data) return "none";
    std::string text;
    for (const auto& [name, bytes] : *data) text += name + "=" + std::to_string(bytes.at(0));
    return text;
  } catch (const rt::Exception& error) {
    return error.GetMessage() + (error.GetInner() ? " < " + rt::MessageOf(error.GetInner()) : "");
  }
}

std::string Read(Bytes archive, const std::string& key = "g#k") {
  return ResultOf([&] { return ILibraryArchive::Open(rt::New<rt::MemoryStream>(std::move(archive)))->GetData(key); });
}

Bytes With(size_t position, Bytes bytes) {
  Bytes archive = kArchive;
  std::ranges::copy(bytes, archive.begin() + position);
  return archive;
}

TEST(DataPacksTest, AnArchiveIsReadOrRefusedWithAReason) {
  EXPECT_EQ(Read(kArchive), "p=1");
  EXPECT_EQ(Read(kArchive, "g"), "none");
  const std::string broken = "[FAIL_TO_LOAD_ARCHIVE] SWMPLibraryArchive初始化错误 < ";
  const struct {
    Bytes archive;
    std::string message;
  } cases[] = {
      {{}, "[FAIL_TO_LOAD_ARCHIVE] SWMPLibraryArchive数据过短，至少需要6个字节。"},
      {With(0, {'X'}), "[FAIL_TO_LOAD_ARCHIVE] SWMPLibraryArchive数据格式错误，签名字节不匹配。"},
      {With(5, {1}), "[FAIL_TO_LOAD_ARCHIVE] 不支持的SWMPLibraryArchive版本:1"},
      {{kArchive.begin(), kArchive.begin() + 6}, broken + "无法读取目标长度：size"},
      {With(6, {0xFF, 0xFF, 0xFF, 0x7F}), broken + "无法读取目标长度：headerSize"},
      {With(6, {0xFF, 0xFF, 0xFF, 0xFF}), broken + "无法读取目标长度：headerSize"},
      {With(25, {1}), "数据内容长度不匹配，期望读取18, 实际读取17"},
      {With(25, {0xFF, 0xFF, 0xFF, 0xFF}), "数据内容长度不匹配，期望读取18, 实际读取0"},
      {With(29, {0xFF, 0xFF, 0xFF, 0x7F}), "数据内容长度不匹配，期望读取2147483647, 实际读取18"},
      {With(33, {0xFF, 0xFF, 0xFF, 0xFF}), "none"},
  };
  for (const auto& [archive, message] : cases) EXPECT_EQ(Read(archive), message);
}

// Keeps the groups below one folder.
class FolderSettings : public EmptyLibrarySettings {
  RT_LOCAL_OBJECT(FolderSettings, EmptyLibrarySettings)
  explicit FolderSettings(std::string path) : path(std::move(path)) {}
  std::string GetGroupId(std::string_view key) override { return std::string(key.substr(0, key.find('#'))); }
  std::string GetGroupFileName(std::string_view groupId, bool isPlaying, std::string_view) override {
    return EmptyLibrarySettings::GetGroupFileName(groupId, isPlaying, path);
  }
  std::string path;
};

TEST(DataPacksTest, TheLibraryOpensEachGroupsArchiveOnce) {
  test::TempFolder folder;
  auto library = rt::New<Library>();
  auto get = [&](const std::string& key) { return ResultOf([&] { return std::optional(library->GetData(key)); }); };
  EXPECT_TRUE(get("g#k").starts_with("尚未加载SWMPLibrarySettings"));
  LibrarySettings::SetSettings(rt::New<FolderSettings>(folder.GetPath()));
  std::string path = folder / "g/lib.swmpa";
  EXPECT_EQ(get("g#k"),
            "[ARCHIVE_NOT_FOUND] 无法加载SWMPLibraryArchive，GroupId:\"g\"，文件不存在，path：" + path);
  folder.Write("g/lib.swmpa", {reinterpret_cast<const char*>(kArchive.data()), kArchive.size()});
  EXPECT_EQ(get("g#k"), "p=1");
  EXPECT_EQ(get("g#x"), "[FAIL_TO_LOAD_DATA] 没有找到key为：g#x的数据");
  EXPECT_THROW(library->GetData(""), rt::ArgumentNullException);
  rt::File::Delete(path);
  EXPECT_EQ(get("g#k"), "p=1") << "it stays open";
  library->Dispose();
  EXPECT_TRUE(get("g#k").starts_with("[ARCHIVE_NOT_FOUND]"));
}

TEST(DataPacksTest, ASubAppsGroupsHaveTheirPlaces) {
  auto library = rt::New<Nimbo::NimboLibrarySettings>();
  Nimbo::NimboLibrarySettings& settings = *library;
  for (auto [key, group] : {std::pair{"", "_Default"}, {"en#hero", "en"}, {"#hero", "#hero"}, {"hero", "hero"}})
    EXPECT_EQ(settings.GetGroupId(key), group);
  const std::string base(settings.ASSET_BASE_PATH);
  for (auto [path, group] : {std::pair{"", "_Default"},
                             {"bear.asset", "_Default"},
                             {"en/SimWorld/a.asset", "en"},
                             {"en/a.seg", "en"},
                             {"en/park.seg/SimWorld/a.asset", "en/park.seg"}})
    EXPECT_EQ(settings.ExtractGroupId(base + path), group);
  EXPECT_THROW(settings.ExtractGroupId(base.substr(1)), rt::IndexOutOfRangeException);
  EXPECT_EQ(settings.GetGroupFileName("en", false, ""), base + "en/_Com/SimWorld/lib.swmpa");
  EXPECT_EQ(settings.GetGroupFileName("en/Park.seg", false, "C:\\"), "C:\\en/Park.seg/SimWorld/lib.swmpa");
  EXPECT_EQ(ResultOf([&]() -> std::optional<DataMap> { return settings.GetGroupFileName("en", true, ""), DataMap(); }),
            "ResourceManager");
  EXPECT_THROW(settings.GetGroupFileName(std::string(600, 'x'), false, ""), rt::ArgumentOutOfRangeException);
}

}  // namespace
}  // namespace Kestrum::Nimbo::SimWorld::SWMP
