#pragma once
#include "app-3d/hotfix-core/table/Sheet.h"
#include "services/zqv/res/Res.h"

namespace Hotfix::Table {

// Gives the bytes of a table by its name; none for one that is not there.
class ISheetLoader : public rt::Interface {
 public:
  RT_INTERFACE(ISheetLoader)
  virtual std::optional<rt::Bytes> LoadData(const std::string& sheetName) = 0;
};

// Loads "_table/<name>.bytes" from the running game's content.
class DefaultSheetLoader : public rt::Object, public ISheetLoader {
  RT_OBJECT(DefaultSheetLoader)
 public:
  std::optional<rt::Bytes> LoadData(const std::string& sheetName) override;
};

// The tables of the running game: one for each class of rows, loaded when it is first asked for. Its file has the name
// of the class unless another one is given, which counts for that first time alone.
//
//   if (auto fruit = Finder::Get<Fruit>(7)) Show(fruit->Names);
class Finder {
  using ResManager = rt::Ref<ZQV::Res::IResourceManager>;

 public:
  static rt::Ref<ISheetLoader> GetSheetLoader();
  static void SetSheetLoader(rt::Ref<ISheetLoader> loader);

  // Returns the sheet of T's rows, making it first if `create` allows; otherwise a missing sheet gives null. Throws
  // NullReferenceException when there is nothing to load with, and InvalidDataException without a file.
  template <class T>
  static rt::Ref<Sheet> GetSheet(bool create = true, bool loadData = true, const std::string& sheetName = {},
                                 const ResManager& resMgr = nullptr) {
    return GetSheet(T::StaticType(), create, loadData, sheetName, resMgr);
  }
  template <class T>
  static rt::Ref<T> Get(int32_t id) {
    return rt::Cast<T>(GetSheet<T>()->Get(id));
  }
  template <class T>
  static rt::Ref<T> Get(const std::string& key, const std::string& sheetName = {}, const ResManager& resMgr = nullptr) {
    return rt::Cast<T>(GetSheet<T>(true, true, sheetName, resMgr)->Get(key));
  }
  template <class T>
  static std::vector<rt::Ref<T>> All(const ResManager& resMgr = nullptr) {
    std::vector<rt::Ref<T>> rows;
    for (const rt::Ref<BaseSheet>& row : GetSheet<T>(true, true, {}, resMgr)->All()) rows.push_back(rt::Cast<T>(row));
    return rows;
  }
  // Adds one more file to T's table. Returns false when the bytes are too short to be a table file.
  template <class T>
  static bool Append(rt::ByteView bytes, const ResManager& resMgr = nullptr) {
    return Append(T::StaticType(), bytes, resMgr);
  }
  static void ClearUp();

  // What cells say. An empty one is 0, false or ""; what does not fit raises a FormatException or OverflowException.
  static std::string ToString(const std::string& text) { return text; }
  static int16_t ToShort(const std::string& text) { return ToNumber<int16_t>(text); }
  static uint16_t ToUShort(const std::string& text) { return ToNumber<uint16_t>(text); }
  static int32_t ToInt(const std::string& text) { return ToNumber<int32_t>(text); }
  static uint32_t ToUInt(const std::string& text) { return ToNumber<uint32_t>(text); }
  static int64_t ToLong(const std::string& text) { return ToNumber<int64_t>(text); }
  static uint64_t ToULong(const std::string& text) { return ToNumber<uint64_t>(text); }
  static uint8_t ToByte(const std::string& text) { return ToNumber<uint8_t>(text); }
  static float ToFloat(const std::string& text) { return ToNumber<float>(text); }
  static double ToDouble(const std::string& text) { return ToNumber<double>(text); }
  static bool ToBool(const std::string& text);

  // Parts between "|". With varLenArray the empty ones are left out.
#define HOTFIX_ARRAY(Name)                                                     \
  static auto Name##Array(const std::string& text, bool varLenArray = false) { \
    return ToArray<decltype(Name(text))>(text, varLenArray, &Finder::Name);    \
  }
  HOTFIX_ARRAY(ToString)
  HOTFIX_ARRAY(ToShort)
  HOTFIX_ARRAY(ToUShort)
  HOTFIX_ARRAY(ToInt)
  HOTFIX_ARRAY(ToUInt)
  HOTFIX_ARRAY(ToByte)
  HOTFIX_ARRAY(ToLong)
  HOTFIX_ARRAY(ToULong)
  HOTFIX_ARRAY(ToBool)
  HOTFIX_ARRAY(ToFloat)
  HOTFIX_ARRAY(ToDouble)
#undef HOTFIX_ARRAY

 private:
  static rt::Ref<Sheet> GetSheet(const rt::Type& rowType, bool create, bool loadData, const std::string& sheetName,
                                 const ResManager& resMgr);
  static bool Append(const rt::Type& rowType, rt::ByteView bytes, const ResManager& resMgr);
  static std::vector<std::string> Split(const std::string& text, bool dropEmpty);
  template <class N>
  static N ToNumber(const std::string& text);
  template <class T>
  static std::vector<T> ToArray(const std::string& text, bool dropEmpty, T (*convert)(const std::string&)) {
    std::vector<T> values;
    for (const std::string& part : Split(text, dropEmpty)) values.push_back(convert(part));
    return values;
  }
};

}  // namespace Hotfix::Table
