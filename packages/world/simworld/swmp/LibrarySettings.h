#pragma once
#include <string>
#include <string_view>

#include "engine/core/Object.h"
#include "engine/core/StateReset.h"

namespace Kestrum::Nimbo::SimWorld::SWMP {

// Decides which group a key belongs to and where the archive of a group lies.
class ILibrarySettings : public rt::Interface {
  RT_INTERFACE(ILibrarySettings)
  // Returns the group of what was authored at that path.
  virtual std::string ExtractGroupId(std::string_view assetPath) = 0;
  virtual std::string GetGroupId(std::string_view key) = 0;
  // Returns the archive of a running game, or with `isPlaying` off its place among the authored files, below the base
  // path if one is given. Empty where there is none.
  virtual std::string GetGroupFileName(std::string_view groupId, bool isPlaying, std::string_view customBasePath) = 0;
};

// The settings in force. A game installs its own when it starts its world:
//
//   SWMP::LibrarySettings::SetSettings(rt::New<Nimbo::NimboLibrarySettings>(appId));
//
// They outlast the world. While none are installed, what asks them is a NullReferenceException.
class LibrarySettings {
 public:
  static constexpr const char* ARCHIVE_NAME = "lib.swmpa";

  static void SetSettings(rt::Ref<ILibrarySettings> instance);
  static const rt::Ref<ILibrarySettings>& GetInstance() { return _instance; }
  static bool GetHasInstance() { return bool(_instance); }
  static bool GetIsPlaying() { return true; }

  static std::string GetGroupId(std::string_view key) { return _instance->GetGroupId(key); }
  static std::string ExtractGroupId(std::string_view assetPath) { return _instance->ExtractGroupId(assetPath); }
  static std::string GetGroupFileName(std::string_view groupId) { return _instance->GetGroupFileName(groupId, true, {}); }

 private:
  static rt::Ref<ILibrarySettings> _instance;
  static const rt::StateReset _reset;
};

// Keeps everything in one group.
class EmptyLibrarySettings : public rt::Object, public ILibrarySettings {
  RT_OBJECT(EmptyLibrarySettings)
  static constexpr const char* DEFAULT_GROUP_NAME = "Default";
  static constexpr const char* ASSET_BASE_PATH = "Assets/StreamingAssets/SimWorld/SWMP";
  std::string ExtractGroupId(std::string_view) override { return DEFAULT_GROUP_NAME; }
  std::string GetGroupId(std::string_view) override { return DEFAULT_GROUP_NAME; }
  std::string GetGroupFileName(std::string_view groupId, bool isPlaying, std::string_view customBasePath) override;
};

}  // namespace Kestrum::Nimbo::SimWorld::SWMP
