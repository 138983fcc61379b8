#pragma once
#include "engine/core/Enum.h"
#include "engine/math/Vector.h"
#include "foundation/union/natives/GameStatus.h"
#include "services-2d/app-data/LoadGameData.h"

namespace Kestrum::App {

enum class EGameType : int32_t { None, Single, Vyr, Pxt, World };
RT_ENUM(EGameType, None, Single, Vyr, Pxt, World)

enum class EGraftType : int32_t { None, Vyr, Pxt, Dlm, DlmTest, DlmTestOld };
RT_ENUM(EGraftType, None, Vyr, Pxt, Dlm, DlmTest, DlmTestOld)

enum class EGamePackageType : int32_t { SinglePackage, TopPackage, SecPackage };
RT_ENUM(EGamePackageType, SinglePackage, TopPackage, SecPackage)

class EGraftTypeExtensions {
 public:
  // Returns the name by which the host knows it, such as "GRAFT_VYR". Throws for a value without one.
  static std::string ToStringFast(EGraftType graftType);
};

// What is known of the running 2D game. The launcher, the products and the Lua environment fill it in.
class Info {
 public:
  RT_RECORD(Info)
  static inline std::string Lang = "en";  // the language of the running game's content
  static inline bool _IsDebug = true;
  static inline bool IsDebug = false;
  static inline std::string LuaHotFixPath;
  static inline int DeviceRamSize = 0;  // in the host's unit
  static inline std::string NetState;   // empty while nobody listens for changes
  static inline ::Kestrum::Zaziv::Natives::GameStatus GameStatus = {};
  static inline std::string Language = "en";  // the host's own
  static inline bool IsSubModule = false;
  static inline std::string GameBaseRoot;
  static inline EGamePackageType GamePackageType = EGamePackageType::SinglePackage;
  static inline rt::Ref<::Kestrum::App::LoadGameData> LoadGameData;
  static inline std::string GamePath;         // the folder of the running game
  static inline std::string GameDataPath;     // the data root that the host has given
  static inline std::string CommonDataPath;   // the data root that world games share
  static inline std::string VersionCode;      // of the running game
  static inline bool IsGameDataPath = false;  // sub-apps are installed below GameDataPath
  static inline std::string GameProductInfo;  // is sent with requests to the server
  static inline bool IsModuleSwich = true;    // modules are being loaded
  static inline bool IsAllowExit = true;
  static inline std::string GameRecordDataPath;
  static inline bool IsMix = false;
  static inline std::string OnDemandPath;

  // Takes the memory, the debug flag and the language from the host's configuration, once until it is cleared.
  static void Initialize();
  // Asks the host for its configuration, unless that is known.
  static void InitAppConfig();
  // Forgets the product's information, code and version, and the network's state. All else keeps its value.
  static void ClearEverything();

  // Returns the size that was set, or the screen's when a side of that is 0.
  static rt::Vector2 GetScreenSize();
  static void SetScreenSize(rt::Vector2 value);
  static bool IsKSPackage() { return true; }
  static bool IsRecommendApp() { return true; }
  // Returns the code that was set, or the configuration's project name when that is empty.
  static std::string GetPackageCode();
  static void SetPackageCode(std::string value);
  // Returns World in place of None.
  static EGameType GetGameType();
  static void SetGameType(EGameType value);
};

}  // namespace Kestrum::App
