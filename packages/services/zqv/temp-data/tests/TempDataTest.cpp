/*
 * Exercises the temporary store through its static facade, with the module's own start and cleanup
 * steps. SetUp adds the steps, the first call on the store starts the module, and the Cleaner in
 * TearDown drops the values, so no test sees those of another.
 */
#include "engine/core/Log.h"
#include "foundation/ksjson/KSJson.h"
#include "services/zqv/Bootstrapper.h"
#include "services/zqv/Cleaner.h"
#include "services/zqv/ModuleSteps.h"
#include "services/zqv/temp-data/TempData.h"
#include "tests/support/LogCapture.h"

namespace temp_data_test {
using ZQV::TempData;

class TempDataTest : public testing::Test {
 protected:
  void SetUp() override { ZQV::Impl::ModuleSteps::AddStarts(); }
  void TearDown() override { ZQV::Impl::Cleaner::Execute(); }
  rt::LogCapture log;
};

TEST_F(TempDataTest, ValuesAreReadAsTheTypeTheyWereSetAs) {
  TempData::SetInt("int", 5);
  TempData::SetFloat("float", 1.5f);
  TempData::SetBool("bool", true);
  TempData::SetString("text", "hi");
  TempData::SetString("none", std::nullopt);
  EXPECT_EQ(TempData::GetInt("int"), 5);
  // The stored 5 is an int and isn't converted, so the default 2 comes back.
  EXPECT_EQ(TempData::GetFloat("int", 2), 2);
  EXPECT_EQ(TempData::GetFloat("float"), 1.5f);
  EXPECT_TRUE(TempData::GetBool("bool"));
  EXPECT_EQ(TempData::GetString("text"), "hi");
  EXPECT_EQ(TempData::GetString("int", "other"), "other");
  EXPECT_EQ(TempData::GetString("none", "other"), std::nullopt);
  // A stored null is nullopt when read as a string but counts as no value for an int.
  EXPECT_EQ(TempData::GetInt("none", 3), 3);
  EXPECT_EQ(TempData::GetString("missing", "other"), "other");

  std::vector<int> list{1, 2};
  TempData::SetJson("list", list);
  list.push_back(3);
  EXPECT_EQ(TempData::GetJson("list")->ToString(), "[1,2]");
  EXPECT_FALSE(TempData::GetJson("int"));
}

TEST_F(TempDataTest, OneTimeValuesGoWithTheFirstReadOfAnyType) {
  TempData::SetInt("once", 5, true);
  EXPECT_TRUE(TempData::Has("once"));
  EXPECT_EQ(TempData::GetInt("once"), 5);
  EXPECT_EQ(TempData::GetInt("once", 1), 1);
  TempData::SetInt("once", 5, true);
  // The wrong type gives the default, an empty string, and still uses the value up.
  EXPECT_EQ(TempData::GetString("once"), "");
  EXPECT_FALSE(TempData::Has("once"));
}

TEST_F(TempDataTest, ValuesStayUntilTheyAreTakenAway) {
  for (const char* key : {"hall+a", "hall+b", "c", "d"}) TempData::SetInt(key, 1);
  TempData::Clear([](const std::string& key) { return key.starts_with("hall+"); });
  TempData::Remove("d");
  EXPECT_FALSE(TempData::Has("hall+a") || TempData::Has("hall+b") || TempData::Has("d"));
  EXPECT_TRUE(TempData::Has("c"));
  // Drops the provider with its values but leaves the start steps, so the next SetInt gets a new,
  // empty store.
  ZQV::Impl::Cleaner::Execute();
  EXPECT_FALSE(TempData::Has("c"));
  TempData::SetInt("c", 2);
  EXPECT_EQ(TempData::GetInt("c"), 2);
}

TEST_F(TempDataTest, WithoutAStartEverythingIsTheDefault) {
  // Takes away the steps that SetUp added, so no provider is installed: the 2 is dropped and the
  // read gives its default 7.
  ZQV::Bootstrapper::ClearEverything();
  TempData::SetInt("c", 2);
  EXPECT_EQ(TempData::GetInt("c", 7), 7);
  EXPECT_FALSE(TempData::Has("c"));
}

}  // namespace temp_data_test
