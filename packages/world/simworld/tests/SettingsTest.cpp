#include <gtest/gtest.h>

#include "engine/core/Describe.h"
#include "engine/physics/Physics.h"
#include "engine/scene/content/ContentText.h"
#include "saving/stowbin-hybrid/StowbinSerializer.h"
#include "tests/support/LogCapture.h"
#include "world/simworld/settings/PhysicsSettings.h"

namespace Kestrum::Nimbo::SimWorld::Test {

// A section of a game's own.
class WindSettings : public Settings::SettingsSectionBase<WindSettings>, public Settings::IRequireSetup {
  RT_OBJECT(WindSettings)
  void Setup() override { throw rt::InvalidOperationException("no wind"); }
  void Teardown() override {}
};

RT_CLASS(WindSettings, RT_BASES(Settings::ISettingsSection, Settings::IRequireSetup));

namespace {

using Settings::SimWorldSettings;

rt::Ref<PhysicsSettings> Falling(float speed) {
  auto physics = rt::New<PhysicsSettings>();
  physics->gravity = {0, -speed, 0};
  return physics;
}

float GetFall() { return -rt::Physics::GetGravity().y; }

TEST(WorldSettingsTest, SectionsTakeEffectAndPutBackWhatTheyFound) {
  rt::LogCapture log;
  float before = GetFall();
  int changes = 0;
  SimWorldSettings::OnSettingsChanged.Add([&] { ++changes; });
  EXPECT_EQ(PhysicsSettings::GetCurrent()->startLayerInteractable, 10);
  EXPECT_EQ(GetFall(), 20) << "without settings the default ones are in force";
  EXPECT_EQ(changes, 0);

  auto settings = rt::DataAsset::Create<SimWorldSettings>();
  settings->AddSection(rt::New<WindSettings>());
  settings->AddSection(nullptr);
  for (float speed : {5, 6}) settings->AddSection(Falling(speed));
  SimWorldSettings::Load(settings);
  EXPECT_EQ(changes, 2);
  EXPECT_TRUE(log.Contains("no wind"));
  EXPECT_EQ(PhysicsSettings::GetCurrent()->gravity.y, -5);
  EXPECT_EQ(GetFall(), 6);

  // It was never set up, so it has nothing to put back.
  settings->AddSection(Falling(7));
  SimWorldSettings::Unload();
  EXPECT_EQ(GetFall(), before);
  EXPECT_EQ(PhysicsSettings::GetCurrent()->gravity.y, -20);
  SimWorldSettings::Load(nullptr);
  EXPECT_EQ(GetFall(), before);
  // One who asks between the old settings and the new ones gets the default ones.
  SimWorldSettings::OnSettingsChanged.Add([] { PhysicsSettings::GetCurrent(); });
  SimWorldSettings::Load(settings);
  SimWorldSettings::OnSettingsChanged.Clear();
  SimWorldSettings::Unload();
  EXPECT_EQ(GetFall(), before);
}

TEST(WorldSettingsTest, AnAssetKeepsItsSections) {
  const char* text = R"(Kestrum.Nimbo.SimWorld.Settings.SimWorldSettings settings
  _sections:
    - !Kestrum.Nimbo.SimWorld.Settings.PhysicsSettings
      gravity: 0 -7 0)";
  auto settings = rt::Cast<SimWorldSettings>(rt::DataAsset::Load(rt::ContentText(text, "world.asset"), nullptr));
  auto copy = rt::Cast<SimWorldSettings>(settings->Copy());
  ASSERT_TRUE(copy->GetSection<PhysicsSettings>());
  EXPECT_EQ(copy->GetSection<PhysicsSettings>()->gravity.y, -7);
  EXPECT_NE(copy->GetSection<PhysicsSettings>(), settings->GetSection<PhysicsSettings>());
}

TEST(WorldSettingsTest, PhysicsHaveTheirBytes) {
  auto bytes = Stowbin::StowbinSerializer::Serialize(rt::New<PhysicsSettings>());
  ASSERT_EQ(bytes.size(), 93u);
  const uint8_t start[] = {0x12, 12, 4, 4, 4, 4, 1, 4, 4, 4, 4, 4, 4, 4, 1, 4, 4, 4, 4, 0, 0, 0, 0, 0, 0, 0xA0, 0xC1};
  EXPECT_TRUE(std::ranges::equal(start, std::span(bytes).first(std::size(start))));
  EXPECT_EQ(Stowbin::StowbinSerializer::Serialize(
                Stowbin::StowbinSerializer::Deserialize<rt::Ref<PhysicsSettings>>(bytes)),
            bytes);
}

TEST(WorldSettingsTest, LayersHavePriorities) {
  using enum EntityRaycastPriority;
  auto physics = rt::New<PhysicsSettings>();
  EXPECT_EQ(physics->GetLayerMask(), ~(1 << 2));
  EXPECT_EQ(physics->GetInteractableLayerMask(), 7 << 10);
  for (auto [layer, priority] : {std::pair{9, Low}, {10, Low}, {11, Normal}, {12, High}, {13, Low}})
    EXPECT_EQ(physics->GetLayerPriority(layer), priority) << layer;

  physics->priorityHighLayers = physics->priorityLowLayers = {{5}};
  physics->priorityNormalLayers = std::nullopt;
  physics->additionalIgnoreLayers = {{33}};
  EXPECT_EQ(physics->GetLayerPriority(5), Low) << "the lists do not count yet";
  physics->useComplexInteractiveLayers = true;
  EXPECT_EQ(physics->GetLayerPriority(5), High);
  EXPECT_EQ(physics->GetLayerPriority(11), Normal);
  EXPECT_EQ(physics->GetLayerMask(), ~(1 << 2 | 1 << 1));
  EXPECT_EQ(physics->GetInteractableLayerMask(), 7 << 10 | 1 << 5);
}

}  // namespace
}  // namespace Kestrum::Nimbo::SimWorld::Test
