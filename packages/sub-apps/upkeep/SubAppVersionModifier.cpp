/*
 * Puts a text field and a button on the cheat panel and, when the button is pressed, overwrites
 * the default sub-app's version file. The field stores its text in a string kept at file level,
 * which the button reads at that moment. DoModify then checks the text and the place of the
 * current file before it writes, and each refusal, like the success, ends in a toast.
 */
#include "sub-apps/upkeep/SubAppVersionModifier.h"

#include "engine/core/StateReset.h"
#include "engine/device/Application.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"
#include "engine/text/DateTime.h"
#include "engine/text/Regex.h"
#include "foundation/ksjson/KSJson.h"
#include "foundation/union/DidavUrezi.h"
#include "services/zqv/cheat/Cheat.h"
#include "services/zqv/fidi/FiDi.h"
#include "services/zqv/log/Log.h"
#include "services/zqv/request/Request.h"
#include "sub-apps/sub-app-system/registry/SubAppMan.h"

namespace App::Main {

using namespace ::Kestrum::Nimbo::SubAppSys;
using ::ZQV::Cheat;

static std::string _ver;
static const rt::StateReset reset(rt::Until::ProcessEnds, [] { _ver.clear(); });

void SubAppVersionModifier::Init() {
  if (!::Kestrum::Zaziv::DidavUrezi::CheatEnabled) return;
  Cheat::GetGroup(Cheat::GROUP_NIMBO)
      ->AddCheats({Cheat::Entry::StringField("主体版本号", _ver, [](std::string text) { _ver = std::move(text); }),
                   Cheat::Entry::Button("修改版本号", [] { DoModify(_ver); })});
}

void SubAppVersionModifier::DoModify(const std::string& version) {
  if (version.empty()) return ShowToast("版本号为空.");
  const auto data = SubAppMan::GetDefaultSubAppData();
  const auto path = data->GetExistingFilePath(SubAppVersionInfo::FILE_NAME);
  // A version file must already exist outside the app's package; in the editor nothing is changed
  // at all.
  if (rt::Application::Get().isEditor || !path || ::ZQV::FiDi::IsStreamingAssetPath(*path))
    return ShowToast("无法修改版本号.");
  static const rt::Regex threeNumbers(R"(\d+\.\d+\.\d+)");
  if (!threeNumbers.IsMatch(version)) return ShowToast("版本号格式错误");
  // For the input 1.2.3 the file holds that version and a revision of 14 digits, made from the
  // current local clock reading.
  const rt::OrderedMap<std::string, std::string> file = {{"version", version},
                                                         {"revision", rt::DateTime::Now().ToText("yyyyMMddHHmmss")}};
  rt::Directory::Create(data->GetWritableFolder());
  rt::File::ReplaceAllText(rt::Path::Combine(data->GetWritableFolder(), SubAppVersionInfo::FILE_NAME),
                           ::Kestrum::Brio::KSJson::Serialize(file) + "\n");
  ShowToast("版本号修改完毕，请重启App！");
}

void SubAppVersionModifier::ShowToast(const std::string& message) {
  ::ZQV::Log::Info(message);
  ::ZQV::Request::Route("kestrum://util/showToast", {{"toastStr", message}, {"isForce", true}});
}

}  // namespace App::Main
