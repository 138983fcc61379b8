#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/modules/ModuleLoader.h"
#include "tests/support/Games.h"

namespace rt {

TEST(Modules, First) {
  std::vector<uint8_t> image = ReadGame("hall");
  for (int i = 0; i < 300; ++i) {
    Ref<Module> hall = ModuleLoader::Load(image);
    Ref<Object> entry = hall->FindType("Hotfix_hall.AppBehaviour")->Make();
    Box arguments[] = {"hall", nullptr};
    EXPECT_EQ(Type::Invoke(*entry, "Start", arguments).Get<int>(), 1);
    entry = nullptr;
    auto report = ModuleLoader::Unload(hall, {.searchMemory = getenv("S") != nullptr});
    ASSERT_TRUE(report);
    for (auto& line : report->holders) puts(line.c_str());
    EXPECT_TRUE(report->succeeded);
  }
}

}  // namespace rt
