/*
 * Checks that the manager has one source of texts at a time, and that clearing up twice is
 * harmless.
 */
#include <gtest/gtest.h>

#include "app-3d/hotfix-core/localization/LocalizationManager.h"
#include "engine/core/Type.h"

namespace App::Main {
namespace {

struct Texts : rt::Object, ILocalizable {
  RT_LOCAL_OBJECT(Texts, ILocalizable)
  explicit Texts(std::string name) : name(std::move(name)) {}
  const std::string& GetDebugName() const override { return name; }
  // Joins all it is given, so one comparison shows which source answered and with what: "second "
  // + "7 " + "fr".
  std::string GetText(const std::string& id, const std::string& language) override { return name + id + language; }
  void Dispose() override { ++disposals; }
  const std::string name;
  int disposals = 0;
};

TEST(Localization, TheLastSourceAnswersAndIsDisposedOnce) {
  const auto first = rt::New<Texts>("first "), second = rt::New<Texts>("second ");
  LocalizationManager::Init(first);
  LocalizationManager::Init(second);
  EXPECT_EQ(LocalizationManager::GetText("7 ", "fr"), "second 7 fr");
  LocalizationManager::ClearUp();
  LocalizationManager::ClearUp();
  // The manager drops the replaced source without disposing it, and the second ClearUp() finds
  // nothing left to dispose.
  EXPECT_EQ(std::pair(first->disposals, second->disposals), std::pair(0, 1));
  EXPECT_EQ(LocalizationManager::GetText("7"), "");
}

}  // namespace
}  // namespace App::Main
