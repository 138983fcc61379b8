#pragma once
#include "app-3d/hotfix-core/ComplexData.h"
#include "app-3d/hotfix-core/mvc/CoreFacade.h"
#include "app-3d/hotfix-core/ui/UIManager.h"
#include "app-3d/hotfix-core/utils/TempDataWrapper.h"
#include "services/zqv/cast/Cast.h"
#include "services/zqv/cheat/Cheat.h"
#include "services/zqv/log/Log.h"
#include "services/zqv/res/Res.h"
#include "services/zqv/save/Save.h"
#include "sub-apps/frwk/utility/ManagedDestroyable.h"
#include "sub-apps/script-engine/HotfixDomain.h"

namespace rt {
class MediaPlayer;
}

namespace Hotfix::Core {

// How far the running game has come. Its end has begun from Disposing on.
enum class HotfixStatus : int32_t { Created = 0, Running = 4, PrepareDispose = 56, Disposing = 60, Disposed = 64 };
RT_ENUM(HotfixStatus, Created, Running, PrepareDispose, Disposing, Disposed)

// What the running game's code finds everything by. It is there from the start of the game's entry class to its
// clean-up.
//
//   AppCore::GetRes()->Load<rt::SceneObject>("lamp.template");
//   AppCore::GetUI()->Show(ShopWindow);
//   label->SetText(AppCore::GetText("12"));                             in the device's language
class AppCore {
  using ResManager = rt::Ref<ZQV::Res::IResourceManager>;

 public:
  struct InitOptions {
    rt::Ref<ZQV::Save::IRegion> customDataSave;  // none: the region of the app's id
  };

  // These are called with the scene's name.
  static inline rt::Action<const std::string&> OnUIMangerRegistered;
  static inline rt::Action<const std::string&> OnUIMangerUnregistered;

  static HotfixStatus GetStatus();
  static const std::string& GetAppId();
  static const std::string& GetSubAppID() { return GetAppId(); }
  static const rt::Ref<CoreFacade>& GetFacade();
  static const ResManager& GetRes();
  static const rt::Ref<Kestrum::Nimbo::ScriptEngine::HotfixDomain>& GetDomain();
  static const rt::Ref<ZQV::Cast::ICaster>& GetCaster();
  static const rt::Ref<ZQV::Save::IRegion>& GetDataSave();
  static const rt::Ref<App::Main::ComplexData>& GetComplexData();
  static const rt::Ref<ZQV::Cheat::ICheatGroup>& GetCheatGroup();
  static const rt::Ref<ZQV::ILogger>& GetLogger();
  static const rt::Ref<TempDataWrapper>& GetTempData();
  static const rt::Ref<Ferrowick::ManagedDestroyablePool>& GetManagedDestroyablePool();
  static bool GetStandaloneMode();

  // Returns a token that is cancelled when the game ends.
  static const rt::CancelToken& GetToken();
  static const rt::CancelToken& GetMasterToken() { return GetToken(); }
  static bool GetIsCanceled();
  // Makes a source that is cancelled with the game and with `token`. It is cancelled already when no game runs.
  static rt::Ref<rt::CancelSource> CreateTokenSource(const rt::CancelToken& token = {});

  static int GetBottomSortingLayerID();
  static int GetFullSortingLayerID();
  static int GetWindowSortingLayerID();
  static int GetPopupSortingLayerID();
  static int GetGuideSortingLayerID();
  static int GetToastSortingLayerID();
  static int GetSystemSortingLayerID();
  static int GetLoadingSortingLayerID();
  static int GetTopSortingLayerID();

  // The windows of the scene that came last. The log complains when that isn't the active one.
  static rt::Ref<UIManager> GetUI();
  static void RegisterUIManger(const std::string& sceneName);
  static void RemoveUIManager(const std::string& sceneName);
  // Closes the window without asking its mediator.
  static void CloseUIImmediate(const rt::Ref<UIProfile>& uiInfo);

  static void BeforeCleanupScene(const std::string& sceneName);
  static void CleanupScene(const std::string& sceneName);

  // These return a text from the table "localization" or "voice", by default in the device's language, or "" when it is
  // not there. Arabic comes ready for renderers that don't join its letters, unless flipAR is false.
  static std::string GetText(const std::string& id, const std::string& language = {});
  static std::string GetText(const std::string& id, bool flipAR, const std::string& language);
  static std::string GetVoiceText(const std::string& id, const std::string& language = {});
  static std::string GetVoiceText(const std::string& id, bool flipAR, const std::string& language);

  // Where a film of the game lies, and whether it could be opened. Without a manager, in the game's own content.
  static std::optional<std::string> GetVideoPath(const std::string& filename, const std::string& language = {});
  static bool OpenMedia(const rt::Ref<rt::MediaPlayer>& player, const std::string& path, bool autoPlay = true,
                        ResManager resMgr = nullptr);
  static rt::Task<bool> OpenMediaAsync(rt::Ref<rt::MediaPlayer> player, std::string path, rt::CancelToken token = {},
                                       bool autoPlay = true, ResManager resMgr = nullptr);

  // The game's entry class calls these. A second InitCore is refused until ClearUp has run.
  static void InitCore(const std::string& appId, rt::Ref<ICoreFacade> facade, const InitOptions& initOptions = {});
  static void PrepareClearUp();
  static void ClearUp();
  static void SetStatus(HotfixStatus status);
  static void SetAppId(std::string appId);

 private:
  static void LoadComplexData();
  static void LoadTextFont();
};

}  // namespace Hotfix::Core
