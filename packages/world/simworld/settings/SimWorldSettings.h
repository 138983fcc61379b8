#pragma once
#include <unordered_map>

#include "engine/core/ThreadSafeEvent.h"
#include "engine/scene/content/Authored.h"
#include "engine/scene/content/DataAsset.h"
#include "world/simworld/IPackedRecords.h"

namespace Kestrum::Nimbo::SimWorld::Settings {

// A part of the world's settings. Games can add their own to this union.
class ISettingsSection : public virtual rt::Interface {
  RT_INTERFACE(ISettingsSection)
};

// Implemented by sections that change something outside themselves while they are in force.
class IRequireSetup : public virtual rt::Interface {
  RT_INTERFACE(IRequireSetup)
  virtual void Setup() = 0;
  virtual void Teardown() = 0;
};

// The world's settings: an asset with an ordered list of sections. One of them is in force at a time.
//
//   Kestrum.Nimbo.SimWorld.Settings.SimWorldSettings settings
//     _sections:
//       - !Kestrum.Nimbo.SimWorld.Settings.PhysicsSettings
//         gravity: 0 -5 0
//
//   SimWorldSettings::Load(settings);          // a game does this; the world's end unloads them
//   float distance = PhysicsSettings::GetCurrent()->maxRaycastDistance;
class SimWorldSettings : public rt::DataAsset, public PackedListOwner<ISettingsSection> {
  RT_OBJECT(SimWorldSettings)
  SimWorldSettings() : PackedListOwner("_sections") {}
  // Returns an empty one, which is then in force, where there is none.
  static rt::Ref<SimWorldSettings> GetCurrent();
  // Ends the current settings and puts these in force. What a section throws is logged.
  static void Load(rt::Ref<SimWorldSettings> settings);
  static void Unload();
  // Raised after each Load and Unload, so twice by a Load.
  static rt::ThreadSafeEvent<> OnSettingsChanged;

  // Returns the first section of that type, or none.
  rt::Ref<ISettingsSection> GetSection(const rt::Type& type) const;
  template <class T>
  rt::Ref<T> GetSection() const {
    return rt::Cast<T>(GetSection(T::StaticType()));
  }
  void AddSection(rt::Ref<ISettingsSection> section) { _records.push_back(std::move(section)); }

  // Returns the section that is in force for a type. Where the settings have none, it is a new one, made by `make`.
  static rt::Ref<ISettingsSection> GetCurrentSection(const rt::Type& type, rt::Ref<ISettingsSection> (*make)());

 private:
  static void Raise();
};

// The base of sections that code asks for by their class.
template <class T>
class SettingsSectionBase : public rt::Object, public virtual ISettingsSection {
 public:
  RT_LOCAL_OBJECT(SettingsSectionBase, ISettingsSection)
  // Never none: settings without such a section get one with its default values.
  static rt::Ref<T> GetCurrent() {
    return rt::Cast<T>(SimWorldSettings::GetCurrentSection(T::StaticType(),
                                                           []() -> rt::Ref<ISettingsSection> { return rt::New<T>(); }));
  }
};

}  // namespace Kestrum::Nimbo::SimWorld::Settings
