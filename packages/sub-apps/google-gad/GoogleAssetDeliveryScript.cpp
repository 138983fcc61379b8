/*
 * Turns packs that already lie complete in the store into installed ones, by running an ordinary
 * download for each. CheckGADInstalled fills a queue at the start and on each return from a pause,
 * and a timer step every second works on its front entry alone. An entry leaves the queue when its
 * download is done, whether that went well or not.
 */
#include "sub-apps/google-gad/GoogleAssetDeliveryScript.h"

#include <algorithm>

#include "engine/core/Describe.h"
#include "engine/core/text/Format.h"
#include "foundation/core3d/CoreObject.h"
#include "foundation/core3d/CoreTimer.h"
#include "services/zqv/log/Log.h"
#include "sub-apps/google-gad/GoogleAssetDelivery.h"

namespace Tovu::E3D::GoogleGAD {

using ::Kestrum::Zaziv::Core3D::CoreObject;
using ::Kestrum::Zaziv::Core3D::CoreTimer;

void GoogleAssetDeliveryScript::OnStarted() {
  CheckGADInstalled();
  CoreTimer::AddInterval(this, {rt::WeakRef(this), &GoogleAssetDeliveryScript::OnTimerStep}, 1);
}

void GoogleAssetDeliveryScript::OnPaused(bool paused) {
  if (!paused) CheckGADInstalled();
}

void GoogleAssetDeliveryScript::OnDestroyed() {
  if (CoreObject::TryGetComponent<CoreTimer>()) CoreTimer::RemoveAll(this);
}

void GoogleAssetDeliveryScript::CheckGADInstalled() {
  for (const auto& pack : GoogleAssetDelivery::AssetsInfo) {
    // An entry stays queued while its download runs, so a pause in between can't add the same pack
    // twice.
    if (GoogleAssetDelivery::IsInstalled(pack.Id) && std::ranges::count(_needsDownloadIds, pack.Id, &Info::id) == 0)
      _needsDownloadIds.push_back({pack.Id, nullptr});
  }
}

void GoogleAssetDeliveryScript::OnTimerStep() {
  if (_needsDownloadIds.empty()) return;
  Info& first = _needsDownloadIds.front();
  std::exception_ptr error;
  try {
    if (!first.info) first.info = GoogleAssetDelivery::StartDownload(first.id);
    // The unfinished entry stays in front and is looked at again a second later.
    if (!first.info->IsDone()) return;
    error = first.info->GetException();
  } catch (...) {
    // A pack that no module takes must not hold up those behind it.
    error = std::current_exception();
  }
  if (error) ::ZQV::Log::Error(rt::Format("CheckGADInstalled failed from id: {0}:\n{1}", first.id, rt::ToText(error)));
  _needsDownloadIds.erase(_needsDownloadIds.begin());
}

RT_CLASS(GoogleAssetDeliveryScript, RT_BASES(rt::Behaviour));

}  // namespace Tovu::E3D::GoogleGAD
