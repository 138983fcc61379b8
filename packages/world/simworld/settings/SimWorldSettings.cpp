/*
 * Keeps one settings object in force for the process, and sets its sections up and tears them
 * down. Load first unloads what was there, then sets up the new records and raises
 * OnSettingsChanged. GetCurrentSection finds a section by type and makes one where the settings
 * have none. `activeSections` lists what was set up in either way, so that TearDown can undo it.
 */
#include "world/simworld/settings/SimWorldSettings.h"

#include <ranges>

#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "foundation/plainkit/Logger.h"
#include "saving/stowbin-hybrid/Marks.h"

namespace Kestrum::Nimbo::SimWorld::Settings {

RT_CLASS(ISettingsSection, RT_MARK(Stowbin::Hybrid::UnloadableUnionAttribute));
RT_CLASS(IRequireSetup);
RT_CLASS(SimWorldSettings, RT_BASES(rt::DataAsset, IPackedRecords, rt::ISaveCallbacks),
         RT_FIELD(_records).As("_sections").Hidden().With(rt::Serialized).With(rt::ByReference),
         RT_FIELD(_serializeCtx).Hidden().With(rt::Serialized).With(rt::ByReference));

namespace {

rt::Ref<SimWorldSettings> current;
// The key is the type that was asked for, which need not be the section's own. Raise empties the
// map, as the answers depend on `current`.
std::unordered_map<const rt::Type*, rt::Ref<ISettingsSection>> currentSections;
std::vector<rt::Ref<ISettingsSection>> activeSections;  // those that were set up, in that order
const rt::StateReset reset([] {
  current = nullptr;
  std::exchange(currentSections, {});
  std::exchange(activeSections, {});
  SimWorldSettings::OnSettingsChanged.Clear();
});

template <class F>
void Attempt(const rt::Ref<ISettingsSection>& section, F call) {
  auto setup = rt::Cast<IRequireSetup>(section);
  if (!setup) return;
  try {
    call(*setup);
  } catch (...) {
    Plainkit::LoggerMan::GetOrCreateLogger("SimWorld", Plainkit::LogLevel::Info)->Exception(std::current_exception());
  }
}

void SetUp(const rt::Ref<ISettingsSection>& section) {
  // Listed before its Setup runs, so that one that throws half-way is torn down too.
  activeSections.push_back(section);
  Attempt(section, [](IRequireSetup& setup) { setup.Setup(); });
}

// Backwards: each section puts back what it found, which may be an earlier one's.
void TearDown() {
  // The list is emptied before the first Teardown, so a section set up meanwhile waits for the
  // next call.
  for (const auto& section : std::views::reverse(std::exchange(activeSections, {})))
    Attempt(section, [](IRequireSetup& setup) { setup.Teardown(); });
}

}  // namespace

rt::ThreadSafeEvent<> SimWorldSettings::OnSettingsChanged;

rt::Ref<SimWorldSettings> SimWorldSettings::GetCurrent() {
  if (!current) current = DataAsset::Create<SimWorldSettings>();
  return current;
}

void SimWorldSettings::Load(rt::Ref<SimWorldSettings> settings) {
  Unload();
  // Set before the sections are, so that a Setup that asks for the current settings gets these.
  current = settings;
  if (settings) {
    // Goes over a copy, which a Setup that changes the records cannot disturb.
    for (const auto& section : std::vector(settings->_records)) SetUp(section);
  }
  Raise();
}

void SimWorldSettings::Unload() {
  TearDown();
  current = nullptr;
  Raise();
  // Who heard of it may have asked for settings, and so put the default ones in force.
  TearDown();
  current = nullptr;
  std::exchange(currentSections, {});
}

void SimWorldSettings::Raise() {
  // Emptied first, so that listeners who ask for a section do not get one of the former settings.
  std::exchange(currentSections, {});
  OnSettingsChanged.Raise();
}

rt::Ref<ISettingsSection> SimWorldSettings::GetSection(const rt::Type& type) const {
  for (const auto& section : _records)
    if (section && section->AsObject().GetType().IsSubclassOf(type)) return section;
  return nullptr;
}

rt::Ref<ISettingsSection> SimWorldSettings::GetCurrentSection(const rt::Type& type,
                                                              rt::Ref<ISettingsSection> (*make)()) {
  if (auto known = currentSections.find(&type); known != currentSections.end()) return known->second;
  rt::Ref<ISettingsSection> section = GetCurrent()->GetSection(type);
  if (!section) {
    // The new section is not added to the settings' records; it lives in the map and in
    // `activeSections`.
    section = make();
    SetUp(section);
  }
  return currentSections[&type] = section;
}

}  // namespace Kestrum::Nimbo::SimWorld::Settings
