#include "app-3d/hotfix-core/table/Finder.h"

#include "app-3d/hotfix-core/AppCore.h"
#include "engine/assets/TextAsset.h"
#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "engine/core/text/Number.h"
#include "engine/core/text/Text.h"

namespace Hotfix::Table {

RT_CLASS(ISheetLoader);
RT_CLASS(DefaultSheetLoader, RT_BASES(ISheetLoader));

namespace {

rt::Ref<ISheetLoader> _sheetLoader;
std::unordered_map<const rt::Type*, rt::Ref<Sheet>> _sheets;

constexpr size_t kSmallestFile = 8;
std::string DescribeTooShort(const rt::Type& rowType) {
  return std::string(rowType.GetFullName()) + "表格二进制数组内容长度低于8";
}

std::optional<rt::Bytes> Load(const rt::Ref<ZQV::Res::IResourceManager>& resMgr, const std::string& sheetName) {
  auto loaded =
      resMgr->Load<rt::TextAsset>("_table/" + rt::ToLower(sheetName) + ".bytes", ZQV::Res::ReleasePolicy::Manual);
  if (loaded && loaded->IsLoaded()) return loaded->GetResult<rt::TextAsset>()->GetBytes();
  rt::LogError("LoadData " + sheetName + " failed");
  return {};
}

}  // namespace

std::optional<rt::Bytes> DefaultSheetLoader::LoadData(const std::string& sheetName) {
  return Load(Core::AppCore::GetRes(), sheetName);
}

rt::Ref<ISheetLoader> Finder::GetSheetLoader() { return _sheetLoader; }
void Finder::SetSheetLoader(rt::Ref<ISheetLoader> loader) { _sheetLoader = std::move(loader); }
void Finder::ClearUp() { std::exchange(_sheets, {}); }

rt::Ref<Sheet> Finder::GetSheet(const rt::Type& rowType, bool create, bool loadData, const std::string& sheetName,
                                const ResManager& resMgr) {
  if (auto found = _sheets.find(&rowType); found != _sheets.end()) return found->second;
  if (!create) return nullptr;
  if (!resMgr && !_sheetLoader) throw rt::NullReferenceException("未设置Finder.SheetLoader或res资源管理器!");
  auto sheet = rt::New<Sheet>(rowType);
  if (loadData) {
    std::string name = sheetName.empty() ? std::string(rowType.GetName()) : sheetName;
    std::optional<rt::Bytes> bytes = resMgr ? Load(resMgr, name) : _sheetLoader->LoadData(name);
    if (!bytes || bytes->size() < kSmallestFile) throw rt::InvalidDataException(DescribeTooShort(rowType));
    sheet->Append(*bytes);
  }
  return _sheets[&rowType] = sheet;
}

bool Finder::Append(const rt::Type& rowType, rt::ByteView bytes, const ResManager& resMgr) {
  if (bytes.size() < kSmallestFile) {
    rt::LogError(DescribeTooShort(rowType));
    return false;
  }
  GetSheet(rowType, true, false, {}, resMgr)->Append(bytes);
  return true;
}

bool Finder::ToBool(const std::string& text) {
  if (text.empty()) return false;
  if (std::optional<bool> value = rt::TryParseBool(text)) return *value;
  throw rt::FormatException("\"" + text + "\" is neither True nor False");
}
template <class N>
N Finder::ToNumber(const std::string& text) {
  return text.empty() ? N() : rt::Parse<N>(text);
}
template int16_t Finder::ToNumber(const std::string&);
template uint16_t Finder::ToNumber(const std::string&);
template int32_t Finder::ToNumber(const std::string&);
template uint32_t Finder::ToNumber(const std::string&);
template int64_t Finder::ToNumber(const std::string&);
template uint64_t Finder::ToNumber(const std::string&);
template uint8_t Finder::ToNumber(const std::string&);
template float Finder::ToNumber(const std::string&);
template double Finder::ToNumber(const std::string&);

std::vector<std::string> Finder::Split(const std::string& text, bool dropEmpty) {
  return text.empty() ? std::vector<std::string>() : rt::Split(text, "|", dropEmpty);
}

static const rt::StateReset reset([] {
  Finder::ClearUp();
  _sheetLoader = nullptr;
});

}  // namespace Hotfix::Table
