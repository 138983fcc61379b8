/*
 * Builds the panel's entries and passes the static calls on to one installed provider. An entry
 * carries its callbacks as boxed SecureActions in Functions, where Press and Change look them up
 * to run them. Calls that go through IsReady may start the service first, while GetGroupNIMBO and
 * RemoveGroup look for a provider alone. The provider and the started flag are shared by all
 * static calls and are reset together.
 */
#include "services/zqv/cheat/Cheat.h"

#include <cmath>

#include "engine/core/Describe.h"
#include "engine/core/ModuleRelease.h"
#include "engine/core/StateReset.h"
#include "services/zqv/InitUtil.h"

namespace ZQV {

RT_CLASS(Cheat::FunctionRange, RT_FIELD(Min), RT_FIELD(Max));
RT_CLASS(Cheat::Entry, RT_METHOD(Press));
RT_CLASS(Cheat::ICheatGroup);
RT_CLASS(Cheat::ICheatProvider);

using ::Kestrum::Zaziv::Core3D::SecureAction;

namespace {
bool _initialized = false;
rt::Ref<Cheat::ICheatProvider> _provider;
// The order matters: CheckInit may start the service, and the start may install the provider that
// is tested next.
bool IsReady() { return Cheat::CheckInit() && _provider; }
}  // namespace

template <class T>
rt::Ref<Cheat::Entry> Cheat::Entry::Make(EntryType type, std::string name, T val, rt::Action<T> propertyChange,
                                         bool readOnly, bool uiPinned) {
  auto entry = rt::New<Entry>();
  entry->_type = type;
  entry->_name = std::move(name);
  entry->_readOnly = readOnly;
  entry->UIPinned = uiPinned;
  entry->Value = std::move(val);
  // Without a callback no ValueChangeNotify is stored, and Change then just sets the value.
  if (propertyChange)
    entry->Functions[Function::ValueChangeNotify] = SecureAction<T>::Create(std::move(propertyChange));
  return entry;
}

rt::Ref<Cheat::Entry> Cheat::Entry::Button(std::string name, rt::Action<> onClick, bool uiPinned) {
  auto entry = rt::New<Entry>();
  entry->_name = std::move(name);
  entry->UIPinned = uiPinned;
  entry->Functions[Function::ClickEvent] = SecureAction<>::Create(std::move(onClick));
  return entry;
}
rt::Ref<Cheat::Entry> Cheat::Entry::IntField(std::string name, int32_t val, rt::Action<int32_t> propertyChange,
                                             bool readOnly, int32_t changeDelta, bool uiPinned) {
  auto entry = Make(EntryType::Integer, std::move(name), val, std::move(propertyChange), readOnly, uiPinned);
  // A step of 1 counts as the default and is not stored here, so Functions gets a ValueChangeDelta
  // for other steps alone.
  return changeDelta == 1 ? entry : entry->SetValueChangeDelta(changeDelta);
}
rt::Ref<Cheat::Entry> Cheat::Entry::FloatField(std::string name, float val, rt::Action<float> propertyChange,
                                               bool readOnly, float changeDelta, bool uiPinned) {
  auto entry = Make(EntryType::Number, std::move(name), val, std::move(propertyChange), readOnly, uiPinned);
  // Steps within 0.0001 of 1 count as 1: 1.00005 is not stored, 1.5 is.
  return std::abs(changeDelta - 1) <= 0.0001f ? entry : entry->SetValueChangeDelta(changeDelta);
}
rt::Ref<Cheat::Entry> Cheat::Entry::BoolField(std::string name, bool val, rt::Action<bool> propertyChange,
                                              bool readOnly, bool uiPinned) {
  return Make(EntryType::Bool, std::move(name), val, std::move(propertyChange), readOnly, uiPinned);
}
rt::Ref<Cheat::Entry> Cheat::Entry::StringField(std::string name, std::string val,
                                                rt::Action<std::string> propertyChange, bool readOnly, bool uiPinned) {
  return Make(EntryType::String, std::move(name), std::move(val), std::move(propertyChange), readOnly, uiPinned);
}
rt::Ref<Cheat::Entry> Cheat::Entry::ListOptionsField(std::string name, std::string val,
                                                     std::vector<std::string> options,
                                                     rt::Action<std::string> propertyChange, bool uiPinned) {
  auto entry = Make(EntryType::Select, std::move(name), std::move(val), std::move(propertyChange), false, uiPinned);
  entry->Functions[Function::AvailableValues] = std::move(options);
  return entry;
}

rt::Ref<Cheat::Entry> Cheat::Entry::SetNumberFunction(Function function, rt::Box value) {
  // Checked before anything is stored, so a refused entry stays as it was. The value's own type is
  // not checked.
  if (_type != EntryType::Integer && _type != EntryType::Number)
    throw rt::NotSupportedException("不是数字类型的CheatEntry");
  Functions[function] = std::move(value);
  return this;
}

bool Cheat::Entry::Press() const {
  auto found = Functions.find(Function::ClickEvent);
  if (_type != EntryType::Button || found == Functions.end()) return false;
  auto click = rt::Cast<SecureAction<>>(found->second.GetObject());
  if (!click) return false;
  // The true below says that a click action was found; what came of the call is not looked at.
  click->SafeInvoke();
  return true;
}

bool Cheat::Entry::SetValue(const rt::Box& val) {
  if (_type == EntryType::Bool) {
    if (!val.Is<bool>()) return false;
  } else if (_type == EntryType::Integer) {
    // The empty box has to be ruled out first, as its type is asked next. A char16_t is refused
    // apart from the test for numbers.
    if (val.IsEmpty() || !val.GetType()->IsNumber() || val.Is<char16_t>()) return false;
    // Called for its exception alone: a number that does not unbox as int32_t throws here, before
    // the value changes.
    val.Get<int32_t>();
  } else if (_type == EntryType::String) {
    // An empty box is let through and reaches the callback as an empty text.
    if (!val.IsEmpty()) val.Get<std::string>();
  } else {
    return false;
  }
  Change(val);
  return true;
}

namespace {
template <class T>
void Notify(rt::Object* changed, const rt::Box& val) {
  // The cast gives null unless the action takes this very T, which lets Change try one type after
  // the other.
  if (auto action = rt::Cast<SecureAction<T>>(changed)) action->SafeInvoke(val.GetOr(T()));
}
}  // namespace

void Cheat::Entry::Change(rt::Box val) {
  // Stored before the callback runs, so code that reads the entry from there finds the new value.
  Value = val;
  auto found = Functions.find(Function::ValueChangeNotify);
  if (found == Functions.end()) return;
  rt::Object* changed = found->second.GetObject();
  // These are the four types that the field builders use, with text for select entries too. For an
  // IntField just the int32_t call finds its action.
  Notify<bool>(changed, val);
  Notify<int32_t>(changed, val);
  Notify<float>(changed, val);
  Notify<std::string>(changed, val);
}

bool Cheat::Entry::IsOf(const rt::Module& module) const {
  return std::ranges::any_of(Functions, [&](const auto& function) {
    // Functions also holds steps, ranges and option lists; for those the cast gives null and they
    // are passed over.
    const auto action = rt::Cast<::Kestrum::Zaziv::Core3D::ISecureAction>(function.second.GetObject());
    return action && action->GetAssemblyHash() == module.GetHash();
  });
}

bool Cheat::IsShown() { return IsReady() && _provider->IsShown(); }
void Cheat::Show() {
  if (IsReady()) _provider->Show();
}
void Cheat::Hide() {
  if (IsReady()) _provider->Hide();
}

rt::Ref<Cheat::ICheatGroup> Cheat::GetGroup(const std::string& groupName, bool autoCreateGroup) {
  return IsReady() ? _provider->GetGroup(groupName, autoCreateGroup) : nullptr;
}
rt::Ref<Cheat::ICheatGroup> Cheat::GetGroup(const std::string& tabName, const std::string& groupName,
                                            bool autoCreateGroup) {
  return IsReady() ? _provider->GetGroup(tabName, groupName, autoCreateGroup) : nullptr;
}
rt::Ref<Cheat::ICheatGroup> Cheat::GetGroupNIMBO() {
  return _provider ? _provider->GetGroup(GROUP_NIMBO, true) : nullptr;
}
void Cheat::RemoveGroup(const std::string& groupName) {
  if (_provider) _provider->RemoveGroup(groupName);
}
void Cheat::RemoveGroup(const std::string& tabName, const std::string& groupName) {
  if (_provider) _provider->RemoveGroup(tabName, groupName);
}
void Cheat::RemoveGroup(const rt::Ref<ICheatGroup>& group) {
  if (_provider) _provider->RemoveGroup(group);
}

void Cheat::AddCheat(const rt::Ref<Entry>& entry) {
  if (IsReady()) _provider->AddCheat(DEFAULT_GROUP_NAME, entry, true);
}
void Cheat::AddCheats(const Entries& entries) {
  if (IsReady()) _provider->AddCheats(DEFAULT_GROUP_NAME, entries, true);
}
void Cheat::RemoveCheat(const rt::Ref<Entry>& entry) {
  if (IsReady()) _provider->RemoveCheat(entry);
}
void Cheat::RemoveCheats(const Entries& entries) {
  if (IsReady()) _provider->RemoveCheats(entries);
}
void Cheat::AddCheatGroup(const std::string& groupName, const Entries& entries) {
  // The group is asked for with autoCreateGroup at its default of true, so a new name is meant to
  // make a group.
  if (auto group = GetGroup(groupName)) group->AddCheats(entries);
}
void Cheat::RemoveCheatGroup(const std::string& name) {
  if (IsReady()) _provider->RemoveGroup(name);
}
void Cheat::Clear() {
  if (IsReady()) _provider->Clear();
}

bool Cheat::Invoke(const std::string& groupName, const std::string& name) {
  return IsReady() && _provider->Invoke(groupName, name);
}
bool Cheat::SetValue(const std::string& groupName, const std::string& name, const rt::Box& val) {
  return IsReady() && _provider->SetValue(groupName, name, val);
}

void Cheat::SetCheatProvider(rt::Ref<ICheatProvider> provider) { _provider = std::move(provider); }

bool Cheat::CheckInit() {
  if (InitUtil::CheckInit(_initialized, "Cheat")) InitUtil::CheckNull(_provider, "Cheat", "_provider");
  // Tells whether the service has started, not whether there is a provider, which is why IsReady
  // tests both.
  return _initialized;
}

void Cheat::ClearEverything() {
  _initialized = false;
  // The provider is taken out first, so code that calls back while it clears finds none.
  if (auto provider = std::exchange(_provider, nullptr)) provider->Clear();
}

static const rt::StateReset reset(rt::Until::ProcessEnds, &Cheat::ClearEverything);
// Looks at the provider directly, so the end of a module does not start the service.
static const rt::ModuleRelease release([](const rt::Module& module) {
  if (_provider) _provider->RemoveCheatsOf(module);
});

}  // namespace ZQV
