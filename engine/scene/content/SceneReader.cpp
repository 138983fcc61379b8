#include "engine/scene/content/SceneReader.h"

#include <charconv>
#include <unordered_set>

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/text/Number.h"
#include "engine/core/text/Text.h"
#include "engine/math/Color.h"
#include "engine/scene/Layers.h"
#include "engine/scene/content/Authored.h"
#include "engine/scene/internal/AuthoredLayout.h"
#include "engine/scene/internal/Lifecycle.h"

namespace rt {

RT_CLASS(AssetResolver);

namespace {

using Kinds = ContentNode::Kind;

constexpr int kDeepestOwned = 10;
constexpr size_t kMostListed = 20;  // values of an enumeration in a message

std::string Quoted(std::string_view text) { return "\"" + std::string(text) + "\""; }

bool IsWord(const ContentNode& node, std::string_view word) { return node.kind == Kinds::Word && node.text == word; }

std::string ListValues(const Type& enumeration) {
  std::string list;
  for (const EnumValue& value : enumeration.GetValues()) list += (list.empty() ? ": " : ", ") + std::string(value.name);
  return enumeration.GetValues().size() > kMostListed ? "" : list;
}

bool ReadHex(std::string_view text, std::vector<uint8_t>& bytes) {
  if (text.size() % 2) return false;
  bytes.resize(text.size() / 2);
  for (size_t i = 0; i < bytes.size(); ++i) {
    const char* start = text.data() + i * 2;
    if (std::from_chars(start, start + 2, bytes[i], 16).ptr != start + 2) return false;
  }
  return true;
}

}  // namespace

SceneReader::SceneReader(const ContentText& content, const Ref<AssetResolver>& assets)
    : _content(content), _assets(assets) {
  for (const ContentText::Problem& problem : content.GetProblems()) {
    LogError(content.GetFile() + ":" + std::to_string(problem.line) + ": " + problem.text);
  }
}

std::vector<ContentText::Problem> SceneReader::Check(const ContentText& content, Names others) {
  std::vector<ContentText::Problem> problems = content.GetProblems();
  SceneReader reader(content, problems, others);
  if (content.GetFile().ends_with(".asset")) reader.ReadAsset();
  else std::ranges::for_each(reader.ReadObjects(), &SceneObject::DestroyImmediate);
  std::unordered_set<std::string_view> labels;
  for (const Node& node : content.GetNodes()) labels.insert(node.label);
  for (const Node& node : content.GetNodes()) {
    if (node.kind == Kinds::Label && !labels.contains(node.text))
      reader.Complain(node, "there is no &" + std::string(node.text));
  }
  std::ranges::sort(problems, {}, &ContentText::Problem::line);
  return problems;
}

Box SceneReader::ReadRecord(const Type& type, const std::string& text) {
  const ContentText content("value: " + text, "");
  std::vector<ContentText::Problem> problems = content.GetProblems();
  Box record = Box::Of(type);
  for (const Node& node : content.GetChildren(content.GetRoot()))
    SceneReader(content, problems).ReadValue(type, record.GetData(), node, false);
  if (!problems.empty()) throw FormatException(problems.front().text);
  return record;
}

bool SceneReader::Complain(const Node& node, const std::string& text) const {
  if (_problems) _problems->push_back({node.line, text});
  else LogError(_content.GetFile() + ":" + std::to_string(node.line) + ": " + text);
  return false;
}

static std::string NameKinds(const Type& base) {
  std::vector<std::string> names;
  for (const Type* type : Type::FindSubclasses(base))
    if (!type->IsAbstract()) names.push_back("!" + std::string(type->GetFullName()));
  return "a kind of " + std::string(base.GetName()) + " is missing: " + Join(", ", names);
}

const Type* SceneReader::LookUpClass(std::string_view name) {
  const Type* type = Type::Find(name);
  return type ? type : Type::Find("rt." + std::string(name));
}

const Type* SceneReader::FindClass(std::string_view name) {
  auto [entry, isNew] = _classes.try_emplace(name, nullptr);
  if (isNew) entry->second = LookUpClass(name);
  return entry->second;
}

const Type* SceneReader::FindClass(std::string_view name, const Type& base, const Node& node) {
  const Type* type = FindClass(name);
  if (!type && _problems) {
    const bool hasNamespace = name.find('.') != name.npos && !name.starts_with("rt.");
    if (hasNamespace || std::ranges::count(_others, name) > 0) return nullptr;
  }
  if (!type) Complain(node, "there is no class " + std::string(name));
  else if (!type->IsSubclassOf(base)) Complain(node, std::string(name) + " is no " + std::string(base.GetName()));
  else return type;
  return nullptr;
}

Ref<Object> SceneReader::Make(const Type& type, const Node& node) const {
  try {
    return type.Make();
  } catch (...) {
    return Complain(node, ToText(std::current_exception())), nullptr;
  }
}

std::vector<Ref<SceneObject>> SceneReader::ReadObjects() {
  std::vector<Ref<SceneObject>> roots;
  for (const Node& node : _content.GetChildren(_content.GetRoot())) {
    if (node.kind == Kinds::Element && node.text == "object") roots.push_back(ReadObject(node));
    else if (node.kind != Kinds::Element || node.text != "scene") Complain(node, "only objects stand here");
  }
  if (!roots.empty() && !_assets.IsNull()) _assets->Announce(roots.front());
  Finish();
  return roots;
}

Ref<EngineObject> SceneReader::ReadAsset() {
  for (const Node& node : _content.GetChildren(_content.GetRoot())) {
    if (node.kind != Kinds::Element || node.text == "object" || node.text == "scene") continue;
    const Type* type = FindClass(node.text, EngineObject::StaticType(), node);
    if (!type) return nullptr;
    if (type->IsSubclassOf(Component::StaticType()) || type == &SceneObject::StaticType()) {
      return Complain(node, std::string(node.text) + " is no asset"), nullptr;
    }
    Ref<EngineObject> asset = Cast<EngineObject>(Make(*type, node));
    if (!asset) return nullptr;
    asset->SetName(ContentText::Unescape(node.argument));
    if (!_assets.IsNull()) _assets->Announce(asset);
    SetLabel(node, asset.Get());
    ReadFields(*type, Type::Cast(asset.Get(), *type), node);
    ExpectAfterLoad(node, asset.Get());
    Finish();
    return asset;
  }
  return nullptr;
}

Ref<SceneObject> SceneReader::ReadObject(const Node& node) {
  // The class of its transform must be known before the object is there.
  Ref<Transform> transform;
  for (const Node& part : _content.GetChildren(node)) {
    if (part.kind != Kinds::Element || part.text == "object") continue;
    if (part.text == "Transform") break;
    const Type* type = FindClass(part.text);
    if (!type || !type->IsSubclassOf(Transform::StaticType())) continue;
    transform = Cast<Transform>(Make(*type, part));
    break;
  }
  Ref<SceneObject> object =
      New<SceneObject>(ContentText::Unescape(node.argument), transform ? transform : New<Transform>());
  SetLabel(node, object.Get());
  for (const Node& part : _content.GetChildren(node)) {
    if (part.kind != Kinds::Element) ReadObjectField(*object, part);
    else if (part.text != "object") ReadComponent(*object, part);
    else Lifecycle::MoveTo(*ReadObject(part)->GetTransform(), object->GetTransform().Get(), nullptr);
  }
  return object;
}

void SceneReader::ReadObjectField(SceneObject& object, const Node& node) {
  if (node.key == "active") {
    bool active = true;
    if (ReadValue(TypeOf<bool>(), &active, node, false)) object.SetActive(active);
  } else if (node.key == "layer") {
    int layer = node.text.empty() || std::isdigit(node.text[0]) ? TryParse<int>(node.text).value_or(-1)
                                                                : Layers::GetNumber(ContentText::Unescape(node.text));
    if (layer < 0 || layer > 31) Complain(node, "there is no layer " + Quoted(node.text));
    else object.SetLayer(layer);
  } else if (node.key == "tag") {
    object.SetTag(ContentText::Unescape(node.text));
  } else {
    Complain(node, "objects have no " + Quoted(node.key));
  }
}

void SceneReader::ReadComponent(SceneObject& object, const Node& node) {
  const Type* type = FindClass(node.text, Component::StaticType(), node);
  if (!type) return;
  Ref<Component> component;
  if (type->IsSubclassOf(Transform::StaticType())) {
    component = object.GetTransform();
    if (&component->GetType() != type) return (void)Complain(node, "an object has one Transform");
  } else {
    component = Cast<Component>(Make(*type, node));
    if (!component) return;
    Lifecycle::Attach(object, *component);
  }
  SetLabel(node, component.Get());
  ReadFields(*type, Type::Cast(component.Get(), *type), node);
  ExpectAfterLoad(node, component.Get());
}

void SceneReader::ReadFields(const Type& type, void* self, const Node& node) {
  std::vector<const void*> seen;
  for (const Node& entry : _content.GetChildren(node)) ReadField(type, self, entry, seen);
  if (AuthoredLayout::Of(type).HasOwned()) FillOwned(type, self, seen);
}

void SceneReader::ReadField(const Type& type, void* self, const Node& node, std::vector<const void*>& seen) {
  if (auto [owner, field] = AuthoredLayout::Of(type).Find(node.key); field) {
    void* place = field->member->AddressIn(type.Adjust(self, *owner));
    // What was read first may be waited for by references: it stays.
    if (std::find(seen.begin(), seen.end(), place) != seen.end()) {
      return (void)Complain(node, Quoted(node.key) + " is there twice");
    }
    seen.push_back(place);
    ReadValue(*field->type, place, node, field->byReference);
    return;
  }
  // What has no field of its own may be a property: the enabled flag, Euler angles.
  Type::Found property = type.FindMember(node.key, MemberKind::Property);
  if (!property || property->readOnly || AuthoredLayout::StorageOf(property->GetType(), false) != Storage::Plain) {
    const char* fault = type.FindField(node.key) ? " lets no content set " : " has no ";  // Authored.h says what it can
    const std::string text = std::string(type.GetFullName()) + fault + Quoted(node.key);
    if (_problems) return (void)Complain(node, text);
    // An older packer has written out all fields, and this one is gone.
    if (IsWord(node, "none")) return;
    return LogWarning(_content.GetFile() + ":" + std::to_string(node.line) + ": " + text);
  }
  Box value = Box::Of(property->GetType());
  if (!ReadValue(property->GetType(), value.GetData(), node, false)) return;
  try {
    property->Set(type.Adjust(self, *property.owner), value);
  } catch (...) {
    Complain(node, ToText(std::current_exception()));
  }
}

void SceneReader::FillOwned(const Type& type, void* self, const std::vector<const void*>& seen) {
  static const ContentNode nothing;
  // A class that holds one of its own kind would go on for ever.
  if (_depth >= kDeepestOwned) return;
  ++_depth;
  for (const AuthoredLayout::Part& part : AuthoredLayout::Of(type).GetParts()) {
    void* owner = type.Adjust(self, *part.owner);
    for (const AuthoredField& field : part.fields) {
      void* place = field.member->AddressIn(owner);
      if (std::find(seen.begin(), seen.end(), place) != seen.end()) continue;
      if (field.storage == Storage::Owned && !field.byReference) ReadOwned(*field.type, place, nothing, false);
      else if (field.storage == Storage::Record) ReadFields(*field.type, place, nothing);
    }
  }
  --_depth;
}

bool SceneReader::ReadValue(const Type& type, void* to, const Node& node, bool byReference) {
  auto isNo = [&](const char* what) {
    return Complain(node, (node.kind == Kinds::Sequence ? "a list" : Quoted(node.text)) + " is no " + what);
  };
  switch (type.GetKind()) {
    case Kind::Bool:
      if (!IsWord(node, "true") && !IsWord(node, "false")) return isNo("true or false");
      *static_cast<bool*>(to) = node.text == "true";
      return true;
    case Kind::String:
      if (node.kind != Kinds::Text && node.kind != Kinds::Word) return isNo("text");
      *static_cast<std::string*>(to) = ContentText::Unescape(node.text);
      return true;
    case Kind::Enum: {
      auto number =
          node.kind == Kinds::Word || node.kind == Kinds::Text ? EnumNumber(type, node.text, false) : std::nullopt;
      if (!number) return isNo((std::string(type.GetName()) + ListValues(type)).c_str());
      std::memcpy(to, &*number, type.GetSize());
      return true;
    }
    case Kind::Record:
      if (node.kind == Kinds::Fields) return ReadFields(type, to, node), true;
      if ((node.kind == Kinds::Text || node.kind == Kinds::Word) &&
          (&type == &TypeOf<Color>() || &type == &TypeOf<Color32>())) {
        std::optional<Color> color = Color::Parse(node.text);
        if (!color) return isNo("colour");
        if (&type == &TypeOf<Color>()) *static_cast<Color*>(to) = *color;
        else *static_cast<Color32*>(to) = color->To32();
        return true;
      }
      if (node.kind == Kinds::Sequence) {
        // The values of its fields, in their order.
        const Node* value = &node;
        auto values = _content.GetChildren(node);
        auto at = values.begin();
        for (const AuthoredLayout::Part& part : AuthoredLayout::Of(type).GetParts()) {
          void* owner = type.Adjust(to, *part.owner);
          for (const AuthoredField& field : part.fields) {
            if (!(at != values.end())) {
              return &type != &TypeOf<Quaternion>() ||
                     Complain(node, "a Quaternion has four values: for degrees there are localEulerAngles");
            }
            value = &*at;
            if (!ReadValue(*field.type, field.member->AddressIn(owner), *value, field.byReference)) return false;
            ++at;
          }
        }
        return !(at != values.end()) || Complain(node, "too many values for a " + std::string(type.GetName()));
      }
      return isNo(std::string(type.GetName()).c_str());
    case Kind::List: return ReadList(type, to, node, byReference);
    case Kind::Map: return ReadMap(type, to, node, byReference);
    case Kind::Optional:
      type.GetContainer().resize(to, IsWord(node, "none") ? 0 : 1);
      return IsWord(node, "none") ||
             ReadValue(type.GetContainer().element(), type.GetContainer().at(to, 0), node, byReference);
    case Kind::Ref:
    case Kind::WeakRef:
      return AuthoredLayout::StorageOf(type, byReference) == Storage::Reference
                 ? ReadReference(type, to, node)
                 : ReadOwned(type, to, node, byReference);
    default:
      // Lists of flags are lists of bytes.
      if (&type == &TypeOf<uint8_t>() && (IsWord(node, "true") || IsWord(node, "false"))) {
        *static_cast<uint8_t*>(to) = node.text == "true";
        return true;
      }
      if (node.kind == Kinds::Word &&
          ParseNumber(node.text, kSign | kPoint | kExponent, type, to) == ParseResult::Good) {
        return true;
      }
      return isNo(&type == &TypeOf<float>() || &type == &TypeOf<double>() ? "number" : "whole number that fits here");
  }
}

bool SceneReader::ReadList(const Type& type, void* to, const Node& node, bool byReference) {
  const ContainerOps& ops = type.GetContainer();
  if (&type == &TypeOf<std::vector<uint8_t>>() && node.kind == Kinds::Text) {
    return ReadHex(node.text, *static_cast<std::vector<uint8_t>*>(to)) || Complain(node, "these are no bytes");
  }
  if (IsWord(node, "none")) return ops.fixedSize || (ops.resize(to, 0), true);
  if (node.kind != Kinds::Sequence && node.firstChild) return Complain(node, "a list is expected");
  if (node.kind != Kinds::Sequence && node.kind != Kinds::Fields) return Complain(node, "a list is expected: [ ]");
  size_t count = _content.CountChildren(node);
  if (ops.fixedSize) {
    if (count > ops.fixedSize) return Complain(node, "the list holds no more than " + std::to_string(ops.fixedSize));
  } else {
    // Afresh: what the constructor had put there is not mixed with what was stored.
    ops.resize(to, 0);
    ops.resize(to, count);
  }
  const bool isOwned = AuthoredLayout::StorageOf(ops.element(), byReference) == Storage::Owned;
  size_t i = 0;
  bool isGood = true;
  for (const Node& item : _content.GetChildren(node)) {
    void* place = ops.at(to, i++);
    if (ReadValue(ops.element(), place, item, byReference)) continue;
    isGood = false;
    // What could not be made is left out, as damaged lines are. Whoever uses the list would only stumble over the gap.
    if (isOwned && !ops.fixedSize && !ops.element().GetContainer().get(place)) --i;
  }
  if (!ops.fixedSize) ops.resize(to, i);
  return isGood;
}

bool SceneReader::ReadMap(const Type& type, void* to, const Node& node, bool byReference) {
  const ContainerOps& ops = type.GetContainer();
  if (node.kind != Kinds::Fields) return Complain(node, "entries with keys are expected");
  ops.resize(to, 0);
  Box key = Box::Of(ops.key());
  // Entries move while new ones come, so all are there before the first is filled.
  for (bool fill : {false, true}) {
    for (const Node& entry : _content.GetChildren(node)) {
      Node word = entry;
      word.kind = Kinds::Word;
      word.text = entry.key;
      if (!ReadValue(ops.key(), key.GetData(), word, false)) return false;
      void* value = ops.insert(to, key.GetData());
      if (fill) ReadValue(ops.element(), value, entry, byReference);
    }
    if (ops.size(to) != _content.CountChildren(node)) return Complain(node, "a key is there twice");
  }
  return true;
}

bool SceneReader::ReadReference(const Type& type, void* to, const Node& node) {
  if (node.kind == Kinds::Label || node.kind == Kinds::Address) return _open.push_back({&type, to, &node}), true;
  if (IsWord(node, "none")) return type.GetContainer().set(to, nullptr);
  return Complain(node, "&label, @\"address\" or none is expected");
}

bool SceneReader::FindAsset(const Type& type, void* to, const Node& node) {
  std::string address = ContentText::Unescape(node.text);
  const Type& wanted = type.GetContainer().element();
  Ref<EngineObject> asset;
  try {
    if (!_assets.IsNull()) asset = _assets->Resolve(address, wanted);
  } catch (...) {
    return Complain(node, ToText(std::current_exception()));
  }
  if (asset && type.GetContainer().set(to, asset.Get())) return true;
  return Complain(node, "there is no " + std::string(wanted.GetName()) + " at " + Quoted(address));
}

bool SceneReader::ReadOwned(const Type& type, void* to, const Node& node, bool byReference) {
  if (node.kind == Kinds::Label) return _open.push_back({&type, to, &node}), true;
  const ContainerOps& ops = type.GetContainer();
  if (IsWord(node, "none")) return byReference ? ops.set(to, nullptr) : Complain(node, "this must be there");
  if (node.kind != Kinds::Fields) return Complain(node, "an object with fields is expected");
  const Type* wanted = &ops.element();
  if (!node.className.empty() && !(wanted = FindClass(node.className, ops.element(), node))) return false;
  Ref<Object> object = ops.get(to);
  // What the constructor has put there is filled, unless it is of another class, or a field before has it too.
  const bool isWritten = node.line != 0;
  if (!object || &object->GetType() != wanted || (isWritten && !_filled.insert(object.Get()).second)) {
    try {
      object = wanted->Make();
    } catch (...) {
      // Nobody asked for this one: it stays away.
      return isWritten && Complain(node, wanted->IsAbstract() ? NameKinds(*wanted) : ToText(std::current_exception()));
    }
    ops.set(to, object.Get());
  }
  SetLabel(node, object.Get());
  ReadFields(*wanted, Type::Cast(object.Get(), *wanted), node);
  ExpectAfterLoad(node, object.Get());
  return true;
}

void SceneReader::ExpectAfterLoad(const Node& node, Object* object) {
  if (object->GetType().IsSubclassOf(ISaveCallbacks::StaticType())) _loaded.emplace_back(object, node.line);
}

void SceneReader::SetLabel(const Node& node, Object* object) {
  if (node.label.empty()) return;
  if (!_labels.try_emplace(node.label, object).second)
    Complain(node, "&" + std::string(node.label) + " is there twice");
}

void SceneReader::Connect(const Open& open) {
  if (open.node->kind == Kinds::Address) return (void)FindAsset(*open.type, open.place, *open.node);
  auto found = _labels.find(open.node->text);
  if (found == _labels.end()) return (void)Complain(*open.node, "there is no &" + std::string(open.node->text));
  Ref<Object> target = found->second;
  const ContainerOps& ops = open.type->GetContainer();
  if (ops.set(open.place, target.Get())) return;
  // An object stands for its components, and each of them for the object.
  if (auto component = Cast<Component>(target)) target = component->GetSceneObject();
  if (ops.set(open.place, target.Get())) return;
  if (auto object = Cast<SceneObject>(target)) target = object->GetComponent(ops.element());
  if (target && ops.set(open.place, target.Get())) return;
  Complain(*open.node, "&" + std::string(open.node->text) + " is no " + std::string(ops.element().GetName()));
}

void SceneReader::Finish() {
  if (_problems) return;
  for (const Open& open : _open) Connect(open);
  _open.clear();
  for (const auto& [object, line] : std::exchange(_loaded, {})) {
    try {
      Cast<ISaveCallbacks>(object)->AfterLoad();
    } catch (...) {
      std::exception_ptr error = std::current_exception();
      std::string place = _content.GetFile() + ":" + std::to_string(line) + ": ";
      LogException(std::make_exception_ptr(InvalidDataException(place + MessageOf(error), error)), object.Get());
    }
  }
}

}  // namespace rt
