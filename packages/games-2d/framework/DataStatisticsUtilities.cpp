#include "games-2d/framework/DataStatisticsUtilities.h"

#include "engine/assets/Resources.h"
#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "engine/core/text/Format.h"
#include "engine/core/text/Number.h"
#include "engine/core/text/Text.h"
#include "engine/scene/SceneManager.h"
#include "engine/scene/content/Copy.h"
#include "engine/ui/Text.h"
#include "foundation/ksjson/KSJson.h"
#include "services-2d/assets/AddressablesManager.h"
#include "services-2d/host-bridge/OpenProtocol.h"

namespace Kestrum::Framework::Utilities {

RT_CLASS(DataStatisticsUtilities, RT_STATIC_FIELD(ENABLED_DS_UMENG), RT_STATIC_FIELD(ENABLED_EI_EXPERIENCE),
         RT_STATIC_FIELD(ENABLE_ADB_LOG), RT_METHOD(SendDataStatistics), RT_METHOD(SendEventWithAge),
         RT_METHOD(RecordEvent), RT_METHOD(StartTrackMap));

namespace {

using ::Kestrum::Modules::Native::OpenProtocol;

const rt::StateReset reset(rt::Until::ProcessEnds, [] { DataStatisticsUtilities::ExpericeTip = nullptr; });
const rt::StateReset gameReset([] {
  DataStatisticsUtilities::ENABLED_DS_UMENG = true;
  DataStatisticsUtilities::ENABLED_EI_EXPERIENCE = DataStatisticsUtilities::ENABLE_ADB_LOG = false;
});

// Statistics must not stop the game, whatever the host answers.
void Send(const std::string& route, const OpenProtocol::Arguments& arguments) {
  rt::Guarded([&] { OpenProtocol::Invoke(route, arguments); });
}

// Gives the line for the next event its number: a new one, or the oldest.
rt::Ref<rt::Text> TakeLine(const rt::Ref<rt::Transform>& content) {
  const int last = rt::Parse<int>(content->GetChild(content->GetChildCount() - 1)->GetName());
  rt::Ref<rt::SceneObject> line = content->GetChild(0)->GetSceneObject();
  if (content->GetChildCount() < DataStatisticsUtilities::MAX_EXPERICE_TIP_COUNT) line = rt::Copy(line, content);
  line->GetTransform()->SetAsLastSibling();
  line->SetName(std::to_string(last + 1));
  return line->GetComponentInChildren<rt::Text>(true);
}

// Makes the lines, those of the game's catalogs before the framework's own. Returns the first.
rt::Ref<rt::Text> MakeLines() {
  using Modules::Addressable::AddressablesManager;
  const std::string name = "ExpericeTipNode";
  rt::Ref<rt::EngineObject> asset;
  if (AddressablesManager::IsAssetBundleExist(name))
    asset = AddressablesManager::LoadAsset(name, rt::SceneObject::StaticType(), Modules::Addressable::LoadType::Global);
  if (!asset) asset = rt::Resources::Load<rt::SceneObject>(name);
  const rt::Ref<rt::SceneObject> tip = rt::Copy(rt::Cast<rt::SceneObject>(asset));
  tip->SetName(name);
  rt::SceneManager::KeepAcrossLoads(tip);
  DataStatisticsUtilities::ExpericeTip = tip->GetTransform();
  return tip->GetComponentInChildren<rt::Text>(true);
}

}  // namespace

void DataStatisticsUtilities::SendDataStatistics(const std::string& id, const std::string& eventName,
                                                 const std::string& str2, const std::string& str3) {
  if (str2.empty() && !str3.empty()) return;
  SendEventWithAge(id, str3.empty() ? str2 : str2 + "," + str3, eventName);
  RecordEvent(id, str2, str3);
}

void DataStatisticsUtilities::SendEventWithAge(const std::string& name, const std::string& desc,
                                               const std::string& explain) {
  if (!ENABLED_DS_UMENG) return;
  const int age = GetAge4Umeng();
  ShowExpericeTip(explain.empty() ? name : name + ", 事件说明：" + std::string(rt::Trim(explain)),
                  rt::Format("{0},,年龄：{1}", desc, age));
  Send("analysis/sendEventUMengWithAge", {{"eventName", name}, {"eventDescription", desc}});
}

void DataStatisticsUtilities::RecordEvent(const std::string& str1, const std::string& str2, const std::string& str3) {
  if (str1.empty()) return;
  OpenProtocol::Arguments arguments;
  std::vector<std::string> shown;
  for (const std::string& text : {str1, str2, str3}) {
    if (text.empty()) break;
    shown.push_back(text);
    arguments["var" + std::to_string(shown.size())] = text;
  }
  ShowExpericeTip("经分", rt::Join(",", shown));
  Send("analysis/zephraRecordEvent", arguments);
}

void DataStatisticsUtilities::StartTrackMap(const std::string& str1, const std::string& str2,
                                            const rt::Box& keyValueObject) {
  if (str1.empty() || str2.empty()) return;
  OpenProtocol::Arguments arguments{{"var1", str1}, {"var2", str2}};
  if (!keyValueObject.IsEmpty()) arguments["json"] = Brio::KSJson::Serialize(keyValueObject);
  Send("analysis/zephraStartTrackMap", arguments);
}

int DataStatisticsUtilities::GetAge4Umeng() {
  int age = -1;
  rt::Guarded([&] {
    const auto [success, data] = OpenProtocol::Invoke("util/getAge4Umeng");
    if (success) age = data->AsInt();
  });
  return age;
}

void DataStatisticsUtilities::ShowExpericeTip(const std::string& name, const std::string& desc) {
  if (ENABLE_ADB_LOG || ENABLED_EI_EXPERIENCE) WriteToLocal(name + "," + desc);
  if (!ENABLED_EI_EXPERIENCE || name.empty()) return;
  const rt::Ref<rt::Text> line = ExpericeTip ? TakeLine(ExpericeTip->Find("Content")) : MakeLines();
  if (line) line->SetText(line->GetName() + " - 事件名: " + name + ", 明细: " + desc + ".");
}

// The log names the statistics that the event went to: the maker's own by their short name, the outside one by its
// brand.
void DataStatisticsUtilities::WriteToLocal(const std::string& text) {
  const std::vector<std::string> parts = rt::Split(text, ",");
  const bool isOwn = parts.front().find("经分") != std::string::npos;
  std::string line;
  for (size_t i = 0; i < parts.size(); ++i) {
    const bool isLast = i + 1 == parts.size();
    std::string part = parts[i].empty() ? "" : parts[i] + ",";
    if (rt::LengthInUnits(part) >= 31) {
      if (i == 1) part += "公共统计事件,";
      if (isLast) part += "经分";
    } else if (isOwn) {
      if (i == 0) part.clear();
      if (isLast) part += "经分";
    } else {
      part = rt::Replace(part, "事件说明：", "");
      if (isLast) part = (part.find("年龄") != std::string::npos ? "" : part) + "友盟";
    }
    line += rt::Trim(part);
  }
  if (!line.empty()) rt::Log("UmengWriteToLocal:" + line);
}

}  // namespace Kestrum::Framework::Utilities
