/*
 * Starts asset pack downloads, keeps track of the running ones and installs packs that have
 * already arrived. StartDownload joins a running download of the same id or makes a new one, which
 * stays listed until it is done. Ids are matched in the form that ConvertId gives them.
 * CreateScript adds a component that queues installed packs and passes them to StartDownload in
 * turn. The state is static and shared, and SwitchOff resets it.
 */
#include "sub-apps/google-gad/GoogleAssetDelivery.h"

#include <algorithm>

#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "engine/core/TakeOut.h"
#include "engine/core/text/Format.h"
#include "engine/core/text/Letters.h"
#include "engine/core/text/Text.h"
#include "engine/device/Application.h"
#include "engine/scene/Behaviour.h"
#include "engine/scene/Transform.h"
#include "engine/tasks/Delay.h"
#include "foundation/core3d/CoreObject.h"
#include "foundation/core3d/CoreTimer.h"
#include "services/zqv/dl/DownloadErrors.h"
#include "services/zqv/log/Log.h"
#include "services/zqv/request/Request.h"
#include "services/zqv/sys/Sys.h"

namespace Tovu::E3D::GoogleGAD {

using ::Kestrum::Zaziv::Core3D::CoreObject;
using ::Kestrum::Zaziv::Core3D::CoreTimer;
using AssetInfo = GoogleAssetDelivery::AssetInfo;

static const rt::StateReset reset(rt::Until::ProcessEnds, &GoogleAssetDelivery::SwitchOff);

// Both sides are converted, so "my-pack" finds "my_pack". The result is a copy of the first match.
static std::optional<AssetInfo> Find(const std::vector<AssetInfo>& packs, const std::string& id) {
  const std::string key = GoogleAssetDelivery::ConvertId(id);
  for (const AssetInfo& pack : packs)
    if (GoogleAssetDelivery::ConvertId(pack.Id) == key) return pack;
  return std::nullopt;
}

void GoogleAssetDelivery::Initialize() { std::exchange(_downloadList, {}); }

void GoogleAssetDelivery::SwitchOff() {
  rt::BuildConstants::Get().hasAssetDelivery = DownloadByGADFirst = _forceDownload = false;
  AssetsInfo = InstallTimeAssetsInfo = {};
  FindInstalledPack = nullptr;
  std::exchange(_downloadList, {});
  for (const auto& module : GoogleAssetDeliveryModule::GetModules()) GoogleAssetDeliveryModule::RemoveModule(module);
}

bool GoogleAssetDelivery::GetEnabled() { return rt::BuildConstants::Get().hasAssetDelivery; }

std::string GoogleAssetDelivery::GetResourceRoot(const std::string& id) {
  // Empty when delivery is off or no lookup function is set.
  return GetEnabled() && FindInstalledPack ? FindInstalledPack(id) : "";
}

std::optional<AssetInfo> GoogleAssetDelivery::GetAssetInfo(const std::string& id) { return Find(AssetsInfo, id); }

bool GoogleAssetDelivery::IsInstallDownload(const std::string& id) {
  return Find(InstallTimeAssetsInfo, id) && ::ZQV::Sys::GetInfo()->GetChannel() == "A005";
}

std::string GoogleAssetDelivery::ConvertId(std::string_view id) {
  // Tests UTF-16 units instead of UTF-8 bytes, so that an accented letter is judged as a letter
  // and not as separate bytes. "level-1.hd" becomes "level_1_hd".
  std::u16string units = rt::ToUtf16(id);
  std::ranges::replace_if(
      units, [](char16_t unit) { return !rt::IsLetterOrDigit(unit); }, u'_');
  return rt::ToUtf8(units);
}

rt::Ref<GoogleAssetDownloadInfo> GoogleAssetDelivery::StartDownload(const std::string& id,
                                                                    const rt::CancelToken& token) {
  if (id.empty()) throw rt::ArgumentNullException("id");
  const std::string key = ConvertId(id);
  // A second call for the same pack gets the running download; its own token is not used.
  for (const auto& running : _downloadList)
    if (ConvertId(running->GetId()) == key) return running;
  // The refusal comes back as an info object that carries the error, not as an exception.
  if (!CanDownload(id)) {
    return GoogleAssetDownloadInfo::GetError(
        id, ::ZQV::MakeDownloadError(::ZQV::DL::ErrorType::OptionNotSupported,
                                     "子包：" + key + "不支持使用GoogleAssetDelivery下载"));
  }
  auto info = rt::New<GoogleAssetDownloadInfo>(id);
  info->Start(token);
  // Start may finish at once. Such an info is not listed, as the handler that would take it out is
  // added afterwards.
  if (info->IsDone()) return info;
  // Removes whatever is done and captures nothing, so the info does not hold itself through its
  // own event.
  info->OnComplete.Add([] { rt::TakeOut(_downloadList, [](const auto& listed) { return listed->IsDone(); }); });
  _downloadList.push_back(info);
  return info;
}

void GoogleAssetDelivery::RemoveAsset(const std::string& id) {
  if (id.empty()) throw rt::ArgumentNullException("id");
  ::ZQV::Request::Route("kestrum://bundle/cancelDownload", {{"key", ConvertId(id)}});
}

// Installs the packs that the store has fetched by itself, one at a time. It looks for them when it starts and whenever
// the app comes back from a pause.
class GoogleAssetDeliveryScript : public rt::Behaviour {
  RT_OBJECT(GoogleAssetDeliveryScript)
 protected:
  void OnStarted() override {
    CheckGADInstalled();
    // The weak reference keeps the timer from holding the script alive.
    CoreTimer::AddInterval(this, {rt::WeakRef(this), &GoogleAssetDeliveryScript::OnTimerStep}, 1);
  }
  void OnPaused(bool paused) override {
    if (!paused) CheckGADInstalled();
  }
  void OnDestroyed() override {
    // The timer may be gone before this script, so it is looked up first.
    if (CoreObject::TryGetComponent<CoreTimer>()) CoreTimer::RemoveAll(this);
  }

 private:
  struct Info {
    std::string id;
    // Null until the entry reaches the front and its download starts.
    rt::Ref<GoogleAssetDownloadInfo> info;
  };

  void CheckGADInstalled() {
    for (const auto& pack : GoogleAssetDelivery::AssetsInfo) {
      // A pack that is still waiting is not queued twice. One that has left the queue is taken in
      // again at the next check if it still counts as installed.
      if (GoogleAssetDelivery::IsInstalled(pack.Id) && std::ranges::count(_needsDownloadIds, pack.Id, &Info::id) == 0)
        _needsDownloadIds.push_back({pack.Id, nullptr});
    }
  }

  void OnTimerStep() {
    if (_needsDownloadIds.empty()) return;
    Info& first = _needsDownloadIds.front();
    std::exception_ptr error;
    try {
      // Works on the front entry alone. With packs A and B, one step starts A, later steps return
      // until A is done, the step that sees this removes A, and the next one starts B.
      if (!first.info) first.info = GoogleAssetDelivery::StartDownload(first.id);
      if (!first.info->IsDone()) return;
      error = first.info->GetException();
    } catch (...) {
      // A pack that no module takes must not hold up those behind it.
      error = std::current_exception();
    }
    if (error)
      ::ZQV::Log::Error(rt::Format("CheckGADInstalled failed from id: {0}:\n{1}", first.id, rt::ToText(error)));
    // Success and failure both take the entry out; a failed pack is tried again only if a later
    // CheckGADInstalled queues it.
    _needsDownloadIds.erase(_needsDownloadIds.begin());
  }

  std::vector<Info> _needsDownloadIds;
};
RT_CLASS(GoogleAssetDeliveryScript, RT_BASES(rt::Behaviour));

rt::Task<> GoogleAssetDelivery::CreateScript() {
  co_await rt::Delay(5, rt::Clock::Real);
  // Tested after the wait, because the parent used below may have gone during it.
  if (!CoreObject::Ins) co_return;  // the app has ended meanwhile
  auto object = rt::New<rt::SceneObject>("GoogleAssetDelivery");
  object->GetTransform()->SetParent(CoreObject::GetGO()->GetTransform());
  object->AddComponent<GoogleAssetDeliveryScript>();
}

}  // namespace Tovu::E3D::GoogleGAD
