#pragma once
#include <vector>

#include "engine/core/Enum.h"
#include "engine/core/OrderedMap.h"
#include "foundation/core3d/SecureAction.h"

namespace ZQV {

// The debug panel: groups of buttons, switches and fields for people who test the app, and for automatic tests, which
// press and set them by name. Where no panel is wanted the same calls do nothing.
//
//   Cheat::GetGroupNIMBO()->AddCheats({Cheat::Entry::Button("Reload", {this, &Hall::Reload}),
//                                      Cheat::Entry::IntField("Coins", 5, {this, &Hall::SetCoins})->SetRangeLimit(0,
//                                      99)});
class Cheat {
 public:
  static constexpr const char* DEFAULT_GROUP_NAME = "Default";
  // The framework's own.
  static constexpr const char* GROUP_NIMBO = "NIMBO";

  enum class EntryType : int32_t { Bool = 0, Button = 1, Integer = 2, Number = 3, String = 4, Select = 5 };
  RT_NESTED_ENUM(EntryType, Bool, Button, Integer, Number, String, Select)

  struct FunctionRange {
    RT_RECORD(FunctionRange)
    float Min = 0;
    float Max = 0;
  };

  class Entry : public rt::Object {
   public:
    enum class Function : int32_t { ClickEvent, ValueChangeNotify, AvailableValues, ValueChangeDelta, LimitRange };
    RT_NESTED_ENUM(Function, ClickEvent, ValueChangeNotify, AvailableValues, ValueChangeDelta, LimitRange)

    RT_OBJECT(Entry)
    bool UIPinned = false;  // also shown while the panel is closed
    // A bool, int, float or text as the type says; none for a button.
    rt::Box Value;
    // ClickEvent: a SecureAction<>. ValueChangeNotify: a SecureAction of the value's type. AvailableValues: the texts
    // to choose from. ValueChangeDelta: the step, an int or a float. LimitRange: a FunctionRange.
    rt::OrderedMap<Function, rt::Box> Functions;

    const std::string& GetName() const { return _name; }
    bool GetReadOnly() const { return _readOnly; }
    EntryType GetType_() const { return _type; }

    // What is called back goes silent with its module.
    static rt::Ref<Entry> Button(std::string name, rt::Action<> onClick, bool uiPinned = false);
    static rt::Ref<Entry> IntField(std::string name, int32_t val, rt::Action<int32_t> propertyChange = {},
                                   bool readOnly = false, int32_t changeDelta = 1, bool uiPinned = false);
    static rt::Ref<Entry> FloatField(std::string name, float val, rt::Action<float> propertyChange = {},
                                     bool readOnly = false, float changeDelta = 1, bool uiPinned = false);
    static rt::Ref<Entry> BoolField(std::string name, bool val, rt::Action<bool> propertyChange = {},
                                    bool readOnly = false, bool uiPinned = false);
    static rt::Ref<Entry> StringField(std::string name, std::string val, rt::Action<std::string> propertyChange = {},
                                      bool readOnly = false, bool uiPinned = false);
    static rt::Ref<Entry> ListOptionsField(std::string name, std::string val, std::vector<std::string> options,
                                           rt::Action<std::string> propertyChange = {}, bool uiPinned = false);

    // These apply to number entries alone; on other entries they throw NotSupportedException.
    rt::Ref<Entry> SetValueChangeDelta(int32_t delta) { return SetNumberFunction(Function::ValueChangeDelta, delta); }
    rt::Ref<Entry> SetValueChangeDelta(float delta) { return SetNumberFunction(Function::ValueChangeDelta, delta); }
    rt::Ref<Entry> SetRangeLimit(float min, float max) {
      return SetNumberFunction(Function::LimitRange, FunctionRange{min, max});
    }

    // What groups do with an entry that was named to them. False when it is no button; or when it takes no such value.
    // InvalidCastException for an Integer's other numbers, and for a String's other values.
    bool Press() const;
    bool SetValue(const rt::Box& val);
    // Takes a value of the entry's type and tells who wants to know.
    void Change(rt::Box val);
    // Whether it calls the module's code.
    bool IsOf(const rt::Module& module) const;

   private:
    template <class T>
    static rt::Ref<Entry> Make(EntryType type, std::string name, T val, rt::Action<T> propertyChange, bool readOnly,
                               bool uiPinned);
    rt::Ref<Entry> SetNumberFunction(Function function, rt::Box value);

    std::string _name;
    bool _readOnly = false;
    EntryType _type = EntryType::Button;
  };
  using Entries = std::vector<rt::Ref<Entry>>;

  class ICheatGroup : public rt::Interface {
   public:
    RT_INTERFACE(ICheatGroup)
    virtual int32_t GetSortIndex() const = 0;
    virtual void SetSortIndex(int32_t value) = 0;
    virtual const std::string& GetName() const = 0;
    virtual void AddCheats(const Entries& entries) = 0;
    virtual void AddCheat(const rt::Ref<Entry>& entry) = 0;
    virtual void InsertCheat(const rt::Ref<Entry>& entry, int32_t index) = 0;
    virtual void RemoveCheats(const Entries& entries) = 0;
    virtual void RemoveCheat(const rt::Ref<Entry>& entry) = 0;
    virtual void Clear() = 0;
    // The first entry of that name, in any case.
    virtual bool Invoke(const std::string& name) = 0;
    virtual bool SetValue(const std::string& name, const rt::Box& val) = 0;
  };

  class ICheatProvider : public rt::Interface {
   public:
    RT_INTERFACE(ICheatProvider)
    virtual bool IsShown() const = 0;
    virtual void Show() = 0;
    virtual void Hide() = 0;
    virtual rt::Ref<ICheatGroup> GetGroup(const std::string& groupName, bool autoCreate) = 0;
    virtual rt::Ref<ICheatGroup> GetGroup(const std::string& tabName, const std::string& groupName,
                                          bool autoCreate) = 0;
    virtual void RemoveGroup(const std::string& groupName) = 0;
    virtual void RemoveGroup(const std::string& tabName, const std::string& groupName) = 0;
    virtual void RemoveGroup(const rt::Ref<ICheatGroup>& group) = 0;
    virtual void AddCheats(const std::string& groupName, const Entries& entries, bool autoCreateGroup) = 0;
    virtual void AddCheat(const std::string& groupName, const rt::Ref<Entry>& entry, bool autoCreateGroup) = 0;
    virtual void RemoveCheats(const std::string& groupName) = 0;
    virtual void RemoveCheat(const rt::Ref<Entry>& entry) = 0;
    virtual void RemoveCheats(const Entries& entries) = 0;
    // A game's entries go with it, also from the groups of others.
    virtual void RemoveCheatsOf(const rt::Module& module) = 0;
    virtual void Clear() = 0;
    virtual bool Invoke(const std::string& groupName, const std::string& name) = 0;
    virtual bool SetValue(const std::string& groupName, const std::string& name, const rt::Box& val) = 0;
  };

  static bool IsShown();
  static void Show();
  static void Hide();

  static rt::Ref<ICheatGroup> GetGroup(const std::string& groupName, bool autoCreateGroup = true);
  static rt::Ref<ICheatGroup> GetGroup(const std::string& tabName, const std::string& groupName, bool autoCreateGroup);
  // These don't start the service: they do nothing before it was started, or after the reset.
  static rt::Ref<ICheatGroup> GetGroupNIMBO();
  static void RemoveGroup(const std::string& groupName);
  static void RemoveGroup(const std::string& tabName, const std::string& groupName);
  static void RemoveGroup(const rt::Ref<ICheatGroup>& group);

  // These add entries to the group "Default", and remove entries from whatever group has them.
  static void AddCheat(const rt::Ref<Entry>& entry);
  static void AddCheats(const Entries& entries);
  static void RemoveCheat(const rt::Ref<Entry>& entry);
  static void RemoveCheats(const Entries& entries);
  static void AddCheatGroup(const std::string& groupName, const Entries& entries);
  static void RemoveCheatGroup(const std::string& name);
  // Clears all groups but the framework's own.
  static void Clear();

  static bool Invoke(const std::string& groupName, const std::string& name);
  static bool SetValue(const std::string& groupName, const std::string& name, const rt::Box& val);

  // Installs a provider in place of the one that the start chooses.
  static void SetCheatProvider(rt::Ref<ICheatProvider> provider);
  static bool CheckInit();
  static void ClearEverything();
};

}  // namespace ZQV
