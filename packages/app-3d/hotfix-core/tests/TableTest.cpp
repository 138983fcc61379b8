/*
 * Checks tables from the bytes of a file to typed rows, the conversion of cells, and the small
 * vector types. Pack() writes the format that Sheet::Append() reads, and Files gives such bytes to
 * Finder under the name of the row class. Finder is used through static functions, so the fixture
 * Tables takes the loader away and runs the cleaner after each test; otherwise a table would reach
 * the next one.
 */
#include "app-3d/hotfix-core/AppCore.h"
#include "app-3d/hotfix-core/math/Vectors.h"
#include "app-3d/hotfix-core/table/Finder.h"
#include "app-3d/hotfix-core/table/LanguageSheets.h"
#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "services/zqv/Bootstrapper.h"
#include "services/zqv/Cleaner.h"
#include "services/zqv/ModuleSteps.h"
#include "tests/support/LogCapture.h"

namespace {

using namespace Hotfix::Table;
using namespace Hotfix::Core;
using Rows = std::vector<std::vector<std::string>>;

std::string Pack(const Rows& rows) {
  // Writes the lowest byte first, as the reader expects: 258 in two bytes becomes 2 and 1.
  auto number = [](uint32_t value, int size) {
    std::string bytes;
    for (; size-- > 0; value >>= 8) bytes += char(value);
    return bytes;
  };
  // The first row gives the number of columns, so all rows must be equally long.
  std::string file = number(rows.size(), 4) + number(rows.empty() ? 0 : rows[0].size(), 4);
  for (auto& row : rows) {
    for (auto& cell : row) file += number(cell.size(), 2) + cell;
  }
  return file;
}

struct Fruit : BaseSheet {
  RT_LOCAL_OBJECT(Fruit, BaseSheet)
  int32_t GetPropertyCount() const override { return 2; }
  void SetValues(const std::vector<std::string>& cells) override {
    key = cells[0];
    price = Finder::ToInt(cells[1]);
  }
  std::string key;
  int price = 0;
};
// The name matters: Sheet gives the id 0 to rows of a class that is called "Config".
struct Config : Fruit {
  RT_LOCAL_OBJECT(Config, Fruit)
};

class Tables : public testing::Test {
 protected:
  Tables() { ZQV::Impl::ModuleSteps::AddStarts(); }
  ~Tables() override {
    Finder::SetSheetLoader(nullptr);
    ZQV::Impl::Cleaner::Execute();
  }
  rt::LogCapture log;
};

struct Files : rt::Object, ISheetLoader {
  RT_LOCAL_OBJECT(Files, ISheetLoader)
  std::optional<rt::Bytes> LoadData(const std::string& name) override {
    auto found = files.find(name);
    if (found == files.end()) return {};
    return rt::Bytes(found->second.begin(), found->second.end());
  }
  std::map<std::string, std::string> files;
};

TEST_F(Tables, FindRowsByIdAndKeyInTheFirstFileThatHasThem) {
  auto files = rt::New<Files>();
  EXPECT_THROW(Finder::Get<Fruit>(1), rt::NullReferenceException);
  Finder::SetSheetLoader(files);
  // A missing file is an error each time and is not remembered: the same table loads as soon as
  // the file is there.
  EXPECT_THROW(Finder::Get<Fruit>(1), rt::InvalidDataException);
  files->files["Fruit"] = Pack({{"007", "5"}, {"pear", "x"}, {"3", "7"}});
  EXPECT_EQ(Finder::Get<Fruit>(7)->price, 5);
  // Id and key lead to the same object. The table is loaded by now, so the other name makes no
  // difference.
  EXPECT_EQ(Finder::Get<Fruit>(7), Finder::Get<Fruit>("007", "another name"));
  // The id is the parsed number 7, but the key keeps its text "007".
  EXPECT_TRUE(Finder::Get<Fruit>("7").IsNull());
  // Row 1 is "pear", whose price "x" is no number. The exception comes before the row is kept, so
  // the next request throws again.
  EXPECT_THROW(Finder::Get<Fruit>(1), rt::FormatException);
  EXPECT_THROW(Finder::Get<Fruit>("pear"), rt::FormatException) << "each time";

  ASSERT_TRUE(Finder::Append<Config>(Pack({{"a", "1"}, {"b", "2"}})));
  // Both rows take the id 0, and within one file the last one wins.
  EXPECT_EQ(Finder::Get<Config>(0)->price, 2);
  EXPECT_EQ(Finder::Get<Config>("0")->key, "b");
  EXPECT_EQ(Finder::All<Config>().size(), 2);
  ASSERT_TRUE(Finder::Append<Config>(Pack({{"c", "3"}})));
  // Among files the first one wins, so the appended row is found only through All(), at place 2.
  EXPECT_EQ(Finder::Get<Config>(0)->price, 2);
  EXPECT_EQ(Finder::All<Config>()[2]->price, 3);
  // Five bytes hold the number of rows but not that of columns. Finder returns false where Sheet
  // throws.
  EXPECT_FALSE(Finder::Append<Config>("short"));
}

TEST_F(Tables, RefuseBrokenFilesWhole) {
  Finder::SetSheetLoader(rt::New<Files>());
  auto sheet = Finder::GetSheet<Fruit>(true, false);
  sheet->Append(Pack({}));
  EXPECT_TRUE(sheet->All().empty());
  std::string good = Pack({{"1", "2"}, {"3", "4"}});
  // In turn: the last cell lacks a byte; "x" at place 1 takes the id of "1"; a key comes twice;
  // rows have no columns; both counts are -1; and 2147483647 rows are announced for a few bytes.
  for (std::string bad : {good.substr(0, good.size() - 1), Pack({{"1", ""}, {"x", ""}}), Pack({{"a", ""}, {"a", ""}}),
                          Pack({{}, {}}), std::string(8, '\xff'), "\xff\xff\xff\x7f" + good.substr(4)}) {
    EXPECT_ANY_THROW(sheet->Append(bad));
    EXPECT_EQ(sheet->GetRowCount(), 0);
  }
  // Append() doesn't know how many fields the class has. One column instead of two shows only when
  // the row is made.
  sheet->Append(Pack({{"1"}}));
  EXPECT_TRUE(sheet->Get(1).IsNull());
  EXPECT_TRUE(log.Contains("表格列数与类的字段数不相等: "));
}

TEST_F(Tables, HoldTextsOfAllLanguages) {
  std::vector<std::string> cells = {"1"};
  // The key and t1 to t19 make the 20 cells of a language row.
  for (int i = 1; i < 20; ++i) cells.push_back("t" + std::to_string(i));
  auto text = rt::New<BaseLocalization>();
  auto voice = rt::New<BaseVoice>();
  text->SetValues(cells);
  voice->SetValues(cells);
  EXPECT_EQ(*text->Find("zht") + *text->Find("en") + *text->Find("tr"), "t2t3t19");
  // English comes before traditional Chinese here, the other way round than in the texts above.
  EXPECT_EQ(*voice->Find("zht") + *voice->Find("en") + *voice->Find("ja"), "t3t2t4");
  EXPECT_FALSE(text->Find("xx"));
}

TEST_F(Tables, CellsHoldNumbersAndLists) {
  // An empty part counts as 0, or is dropped when the second argument is true.
  EXPECT_EQ(Finder::ToIntArray("1||3"), (std::vector<int>{1, 0, 3}));
  EXPECT_EQ(Finder::ToIntArray("1||3", true), (std::vector<int>{1, 3}));
  EXPECT_TRUE(Finder::ToStringArray("").empty());
  EXPECT_TRUE(Finder::ToBool("TRUE") && !Finder::ToBool(""));
  EXPECT_THROW(Finder::ToBool("1"), rt::FormatException);
  EXPECT_THROW(Finder::ToByte("256"), rt::OverflowException);
  EXPECT_EQ(Finder::ToFloat("1.5"), 1.5f);
}

TEST(SmallVectors, Compute) {
  EXPECT_EQ(Vec3i(1, 2, 3) * Vec3i(2, 3, 4), Vec3i(2, 6, 12));
  // Division rounds toward zero, so -7 / 2 is -3.
  EXPECT_EQ(Vec2i(7, -7) / 2, Vec2i(3, -3));
  // A part divided by zero gives 0 instead of a crash.
  EXPECT_EQ(Vec2i(5, 5) / Vec2i(0, 5), Vec2i(0, 1));
  // Results wrap around: INT32_MIN / -1 stays INT32_MIN, and INT32_MAX / -1 - 2 = -2147483649
  // comes round to INT32_MAX.
  EXPECT_EQ(Vec2i(INT32_MIN, INT32_MAX) / -1 + Vec2i(0, -2), Vec2i(INT32_MIN, INT32_MAX));
  EXPECT_EQ(2 * Vec2(1, 2.5f) - Vec2(1, 1), Vec2(1, 4));
  EXPECT_EQ(Vec2i(rt::Vector2{1.9f, -1.9f}), Vec2i(1, -1));
  EXPECT_NE(Vec3(1, 2, 3), Vec3(1, 2, 4));
  // Vectors that differ only in the last part may share a hash; equality above still tells them
  // apart.
  EXPECT_EQ(GetHashCode(Vec3(1, 2, 3)), GetHashCode(Vec3(1, 2, 4)));
  EXPECT_EQ(Vec2(1, 2.5f).ToString() + Vec3i(1, 2, 3).ToString(), "Vec2(1.000, 2.500)Vec3i(1, 2, 3)");
  EXPECT_TRUE(Equals(Vec2(1, 2), Vec2(1, 2)) && !Equals(Vec2(1, 2), Vec2i(1, 2)));
}

}  // namespace
