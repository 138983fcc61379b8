#pragma once
#include <unordered_map>

#include "engine/scene/Behaviour.h"
#include "scene-tools/coding-tools/SceneDataKinds.h"

namespace Kestrum::CodingTools {

struct SheetData {
  RT_RECORD(SheetData)
  std::string SheetName;
  std::vector<std::vector<std::string>> Datas;  // rows of cells
};

// A workbook, kept as JSON in a text asset.
struct ExcelData {
  RT_RECORD(ExcelData)
  std::vector<SheetData> SheetDatas;
  // Throws when the asset is missing, blank or no JSON.
  static ExcelData Read(const rt::Ref<rt::TextAsset>& asset);
};

// One entry of a table. Its key is its label followed directly by its id.
template <class T>
struct DataBase {
  std::string Key;
  T Value{};
  using RtSelf = DataBase;
  static const rt::Type& StaticType();
};

// What the two tables are made of. For each kind there is a list of entries, IntDatas, and a getter, GetInt(label, id).
// GetInt(id) reads under the first label, and throws when the table has none. A kind with two entries of one key throws
// at every look-up.
template <bool IsArray>
class SceneDataTable : public rt::Behaviour {
  template <class T>
  using Array = std::vector<std::conditional_t<std::same_as<T, bool>, uint8_t, T>>;
  template <class T>
  using Stored = std::conditional_t<IsArray, std::optional<Array<T>>, T>;
  template <class T>
  static constexpr bool kHasNoZero = std::same_as<T, std::string> || std::same_as<T, rt::AnimationCurve>;
  template <class T>
  using Result = std::conditional_t<IsArray, Array<T>*, std::conditional_t<kHasNoZero<T>, std::optional<T>, T>>;
  // The table of arrays remembers where an entry stands, the other one its value.
  template <class T>
  using Cache = std::unordered_map<std::string, std::conditional_t<IsArray, size_t, T>>;

 public:
  // These are the records of the authoring tool; tables do not hold them.
  struct ElementTab {
    std::string EleKey;
    SceneDataType EleEnum = SceneDataType::Null;
  };
  using ElementTabsData = DataBase<std::vector<ElementTab>>;
  using TypeEnumData = DataBase<SceneDataType>;

  std::vector<std::string> LabelData;

#define KIND(Name, Number, T)                 \
  using Name##Data = DataBase<Stored<T>>;     \
  std::vector<Name##Data> Name##Datas;        \
  Result<T> Get##Name(const std::string& id); \
  Result<T> Get##Name(const std::string& label, const std::string& id);
  SCENE_DATA_KINDS(KIND)
#undef KIND
  using rt::Component::GetSceneObject;
  using rt::Component::GetTransform;

  bool Contain(const std::string& label, const std::string& id, SceneDataType kind = SceneDataType::Object);
  // Returns the place of the kind's first entry with that key, or -1.
  int GetIndex(SceneDataType kind, const std::string& key);
  // Sets what is called when the table is destroyed.
  void InitDestroyAction(rt::Action<> action) { _destroyAction = std::move(action); }
  // Hears of every look-up that finds nothing.
  virtual void DebugError(const std::string& log) {}

  // These are for the authoring tool. An index or old key that the list does not have throws.
  void AddValueData(SceneDataType kind, const std::string& key);
  void RemoveValueData(SceneDataType kind, int index);
  void ChangeValueDataKey(SceneDataType kind, const std::string& oldKey, const std::string& key);

 protected:
  void OnDestroyed() override;
  std::string GetFirstLabel(const std::string& id);

 private:
  // Calls `use` with the kind's list and cache, unless it is no kind.
  template <class Use>
  void WithKind(SceneDataType kind, Use use);
  template <class T>
  Result<T> GetData(SceneDataType kind, std::vector<DataBase<Stored<T>>>& list, Cache<T>& cache,
                    const std::string& label, const std::string& id);

  rt::Action<> _destroyAction;
#define KIND(Name, Number, T) Cache<T> _cacheOf##Name;
  SCENE_DATA_KINDS(KIND)
#undef KIND
};
extern template class SceneDataTable<false>;
extern template class SceneDataTable<true>;

// Named values that an author gives to a scene or template for its code to read. A missing one is zero, or none. A kind
// that has been read is read anew only when the length of its list changes.
//
//   float speed = data->GetFloat("Frog", "speed");      the entry {Key: Frogspeed Value: 2} of FloatDatas
class SceneData : public SceneDataTable<false> {
  RT_OBJECT(SceneData)
  // These parse a text asset at each call. They throw when it is missing, blank or no JSON.
  ExcelData GetExcelData(const std::string& id) { return GetExcelData(GetFirstLabel(id), id); }
  ExcelData GetExcelData(const std::string& label, const std::string& id);
};

// The same with an array in each entry. Getters return the stored array, which stays good until the kind's list
// changes, or null. The flags of a Bool array are the numbers 0 and 1.
class SceneDataArray : public SceneDataTable<true> {
  RT_OBJECT(SceneDataArray)
  std::vector<ExcelData> GetExcelData(const std::string& id) { return GetExcelData(GetFirstLabel(id), id); }
  std::vector<ExcelData> GetExcelData(const std::string& label, const std::string& id);
};

}  // namespace Kestrum::CodingTools
