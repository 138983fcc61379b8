#include "scene-tools/coding-tools/SceneData.h"
#include "scene-tools/coding-tools/SceneDataTable.h"

namespace Kestrum::CodingTools {

template class SceneDataTable<true>;

std::vector<ExcelData> SceneDataArray::GetExcelData(const std::string& label, const std::string& id) {
  const auto* assets = GetTextAsset(label, id);
  if (!assets) throw rt::NullReferenceException();
  std::vector<ExcelData> books;
  for (const rt::Ref<rt::TextAsset>& asset : *assets) books.push_back(ExcelData::Read(asset));
  return books;
}

}  // namespace Kestrum::CodingTools

#define KIND(Name, Number, T) , RT_FIELD(Name##Datas)
RT_CLASS(Kestrum::CodingTools::SceneDataArray, RT_BASES(rt::Behaviour), RT_FIELD(LabelData) SCENE_DATA_KINDS(KIND));
