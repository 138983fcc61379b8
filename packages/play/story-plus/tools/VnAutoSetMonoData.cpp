#include "play/story-plus/tools/VnAutoSetMonoData.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "play/story-plus/internal/Helpers.h"

namespace Kestrum::Nimbo::StoryPlus {

using Self = VnAutoSetMonoData;

namespace {

// Calls `use` with the value and the type's name of the entry's kind; not at all for a number that is no kind.
template <class Entry, class Use>
void Visit(Entry& entry, Use use) {
#define VN_CASE(Kind, name, T)      \
  case VnAutoSetMonoDataEnum::Kind: \
    return use(entry.vn##Kind##Data.Value, name);
  switch (entry.vnAutoSetMonoDataEnum) { VN_KINDS(VN_CASE) }
}

bool Holds(const std::vector<std::string>& names, const std::string& name) {
  return std::ranges::count(names, name) > 0;
}

}  // namespace

std::string Self::VnObjectDataTwo::GetValueType() const {
  std::string type = "类型不存在";
  Visit(*this, [&](const auto&, const char* name) { type = name; });
  return type;
}

rt::Box Self::VnObjectDataTwo::GetValue() const {
  rt::Box value;
  Visit(*this, [&](const auto& held, const char*) { value = held; });
  return value;
}

void Self::VnObjectDataTwo::SetValue(const rt::Box& value) {
  if (vnAutoSetMonoDataEnum == VnAutoSetMonoDataEnum::String && value.IsEmpty()) return vnStringData.Value.clear();
  Visit(*this, [&]<class T>(T& held, const char*) { held = value.Get<T>(); });
}

void Self::AutoListData::ResetDataType(VnAutoSetMonoDataEnum kind) {
  if (std::exchange(VnAutoDataType, kind) != kind) VnObjectDataList = {VnObjectDataTwo(kind)};
}

Self::VnObjectData* Self::Find(const std::string& name, const char* complaint) {
  const auto entry = std::ranges::find(LabelAllSceneObjects, name, &VnObjectData::Key);
  if (Holds(LabelName, name) && entry != LabelAllSceneObjects.end()) return &*entry;
  rt::LogError(name + complaint);
  return nullptr;
}

rt::Box Self::GetValue(const std::string& name) {
  const VnObjectData* entry = Find(name, "：得不到对应的物体");
  return entry ? entry->GetValue() : rt::Box();
}

void Self::SetValue(const std::string& name, const rt::Box& value) {
  if (VnObjectData* entry = Find(name, "：写入的时候,得不到对应的物体")) entry->SetValue(value);
}

void Self::DeleValue(const std::string& name) {
  if (!Holds(LabelName, name)) return;
  const auto entry = std::ranges::find(LabelAllSceneObjects, name, &VnObjectData::Key);
  const auto label = std::ranges::find(LabelName, name);
  if (entry != LabelAllSceneObjects.end()) LabelAllSceneObjects.erase(entry);
  LabelName.erase(label);
}

std::optional<std::vector<rt::Box>> Self::GetListValue(const std::string& name) const {
  const auto list = std::ranges::find(LabellAllSceneObjectSList, name, &AutoListData::ListName);
  if (!Holds(LabelNameList, name) || list == LabellAllSceneObjectSList.end()) {
    rt::LogError(name + "：得不到对应的集合");
    return {};
  }
  std::vector<rt::Box> values;
  for (VnObjectDataTwo element : list->VnObjectDataList) {
    if (element.vnAutoSetMonoDataEnum == VnAutoSetMonoDataEnum()) element.vnAutoSetMonoDataEnum = list->VnAutoDataType;
    values.push_back(element.GetValue());
  }
  return values;
}

void Self::ClearnAllSceneObjects() {
  LabelName.clear();
  LabelAllSceneObjects.clear();
}

void Self::OnDestroyed() { RaiseOnce(DestoryAc); }

#define VN_DESCRIBE(Kind, name, T) RT_CLASS(VnAutoSetMonoData::Vn##Kind##Data, RT_FIELD(Value));
VN_HOLDERS(VN_DESCRIBE)
#define VN_FIELD(Kind, name, T) , RT_FIELD(vn##Kind##Data)
#define VN_ENTRY_MEMBERS RT_FIELD(tips), RT_FIELD(vnAutoSetMonoDataEnum) VN_ENTRY_HOLDERS(VN_FIELD)
RT_CLASS(VnAutoSetMonoData::VnObjectDataTwo, VN_ENTRY_MEMBERS);
RT_CLASS(VnAutoSetMonoData::VnObjectData, RT_FIELD(Key), VN_ENTRY_MEMBERS);
RT_CLASS(VnAutoSetMonoData::AutoListData, RT_FIELD(ListName), RT_FIELD(Tips), RT_FIELD(VnAutoDataType),
         RT_FIELD(VnObjectDataList));
RT_CLASS(VnAutoSetMonoData, RT_BASES(rt::Component), RT_FIELD(LabelAllSceneObjects),
         RT_FIELD(LabellAllSceneObjectSList), RT_FIELD(LabelName), RT_FIELD(LabelNameList), RT_FIELD(AutoPaths),
         RT_FIELD(AutoClassName), RT_FIELD(AutoClassID), RT_FIELD(VnAutoDataType), RT_FIELD(ShowTips),
         RT_FIELD(VnAutoSetMonoDataEnumListSet));

}  // namespace Kestrum::Nimbo::StoryPlus
