#pragma once
#include "app-3d/hotfix-core/ComplexData.h"
#include "app-3d/hotfix-core/mvc/CoreFacade.h"
#include "app-3d/hotfix-core/ui/UIManager.h"
#include "app-3d/hotfix-core/utils/TempDataWrapper.h"
#include "engine/core/StateReset.h"
#include "engine/render/SortingLayers.h"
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

  static HotfixStatus GetStatus() { return core.status; }
  static const std::string& GetAppId() { return core.appId; }
  static const std::string& GetSubAppID() { return GetAppId(); }
  static const rt::Ref<CoreFacade>& GetFacade() { return core.facade; }
  static const ResManager& GetRes() { return core.res; }
  static const rt::Ref<Kestrum::Nimbo::ScriptEngine::HotfixDomain>& GetDomain() { return core.domain; }
  static const rt::Ref<ZQV::Cast::ICaster>& GetCaster() { return core.caster; }
  static const rt::Ref<ZQV::Save::IRegion>& GetDataSave() { return core.dataSave; }
  static const rt::Ref<App::Main::ComplexData>& GetComplexData() { return core.complexData; }
  static const rt::Ref<ZQV::Cheat::ICheatGroup>& GetCheatGroup() { return core.cheatGroup; }
  static const rt::Ref<ZQV::ILogger>& GetLogger() { return core.logger; }
  static const rt::Ref<TempDataWrapper>& GetTempData() { return core.tempData; }
  static const rt::Ref<Ferrowick::ManagedDestroyablePool>& GetManagedDestroyablePool() {
    return core.managedDestroyablePool;
  }
  static bool GetStandaloneMode();

  // Returns a token that is cancelled when the game ends.
  static const rt::CancelToken& GetToken() { return core.token; }
  static const rt::CancelToken& GetMasterToken() { return GetToken(); }
  static bool GetIsCanceled() { return core.masterTokenSrc.IsNull() || core.masterTokenSrc->IsCancelled(); }
  // Makes a source that is cancelled with the game and with `token`. It is cancelled already when no game runs.
  static rt::Ref<rt::CancelSource> CreateTokenSource(const rt::CancelToken& token = {});

  static int GetBottomSortingLayerID() { return rt::SortingLayers::GetId("Bottom Layer"); }
  static int GetFullSortingLayerID() { return rt::SortingLayers::GetId("Full Layer"); }
  static int GetWindowSortingLayerID() { return rt::SortingLayers::GetId("Window Layer"); }
  static int GetPopupSortingLayerID() { return rt::SortingLayers::GetId("Popup Layer"); }
  static int GetGuideSortingLayerID() { return rt::SortingLayers::GetId("Guide Layer"); }
  static int GetToastSortingLayerID() { return rt::SortingLayers::GetId("Toast Layer"); }
  static int GetSystemSortingLayerID() { return rt::SortingLayers::GetId("System Layer"); }
  static int GetLoadingSortingLayerID() { return rt::SortingLayers::GetId("Loading Layer"); }
  static int GetTopSortingLayerID() { return rt::SortingLayers::GetId("Top Layer"); }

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

  // Where a film of the game lies, and whether it could be opened. Without a manager, in the game's own content. One in
  // content/video/any/ is opened by the path that GetVideoPath returns.
  static std::optional<std::string> GetVideoPath(const std::string& filename, const std::string& language = {});
  static bool OpenMedia(const rt::Ref<rt::MediaPlayer>& player, const std::string& path, bool autoPlay = true,
                        ResManager resMgr = nullptr);
  static rt::Task<bool> OpenMediaAsync(rt::Ref<rt::MediaPlayer> player, std::string path, rt::CancelToken token = {},
                                       bool autoPlay = true, ResManager resMgr = nullptr);

  // The game's entry class calls these. A second InitCore is refused until ClearUp has run.
  static void InitCore(const std::string& appId, rt::Ref<ICoreFacade> facade, const InitOptions& initOptions = {});
  static void PrepareClearUp();
  static void ClearUp();
  static void SetStatus(HotfixStatus status) { core.status = status; }
  static void SetAppId(std::string appId) { core.appId = std::move(appId); }

 private:
  struct State {
    bool isInited = false;
    HotfixStatus status = HotfixStatus::Created;
    std::string appId;
    rt::WeakRef<UIManager> ui;  // so that nothing of a game outlives it here
    rt::OrderedMap<std::string, rt::Ref<UIManager>> uiMap;
    rt::Ref<rt::CancelSource> masterTokenSrc;
    rt::CancelToken token;
    rt::Ref<CoreFacade> facade;
    ResManager res;
    rt::Ref<Kestrum::Nimbo::ScriptEngine::HotfixDomain> domain;
    rt::Ref<ZQV::Cast::ICaster> caster;
    rt::Ref<ZQV::Save::IRegion> dataSave;
    rt::Ref<App::Main::ComplexData> complexData;
    rt::Ref<ZQV::Cheat::ICheatGroup> cheatGroup;
    rt::Ref<ZQV::ILogger> logger;
    rt::Ref<TempDataWrapper> tempData;
    rt::Ref<Ferrowick::ManagedDestroyablePool> managedDestroyablePool;
  };
  static State core;
  static const rt::StateReset reset;

  static void LoadComplexData();
  static void LoadTextFont();
};

}  // namespace Hotfix::Core
