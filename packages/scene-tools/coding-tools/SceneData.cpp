#include "scene-tools/coding-tools/SceneData.h"

#include "foundation/ksjson/KSJson.h"
#include "scene-tools/coding-tools/SceneDataTable.h"

namespace Kestrum::CodingTools {

template class SceneDataTable<false>;

ExcelData ExcelData::Read(const rt::Ref<rt::TextAsset>& asset) {
  return Brio::KSJson::Deserialize(asset->GetText())->To<ExcelData>();
}

ExcelData SceneData::GetExcelData(const std::string& label, const std::string& id) {
  return ExcelData::Read(GetTextAsset(label, id));
}

RT_CLASS(SheetData, RT_FIELD(SheetName), RT_FIELD(Datas));
RT_CLASS(ExcelData, RT_FIELD(SheetDatas));
#define KIND(Name, Number, T) , RT_FIELD(Name##Datas)
RT_CLASS(SceneData, RT_BASES(rt::Behaviour), RT_FIELD(LabelData) SCENE_DATA_KINDS(KIND));

}  // namespace Kestrum::CodingTools
