#include "engine/scene/content/SceneWriter.h"

#include "engine/core/Log.h"
#include "engine/core/text/Number.h"
#include "engine/scene/Layers.h"
#include "engine/scene/content/Authored.h"
#include "engine/scene/content/ContentText.h"
#include "engine/scene/internal/AuthoredLayout.h"

namespace rt {
namespace {

// Keys and names stand bare where they can.
std::string Word(std::string_view text) {
  bool isBare = !text.empty() && text[0] != '-' && text[0] != '#';
  for (char c : text)
    isBare = isBare && (std::isalnum(static_cast<unsigned char>(c)) ||
                        std::string_view("_-.+").find(c) != std::string_view::npos);
  return isBare ? std::string(text) : "\"" + ContentText::Escape(text) + "\"";
}

// The engine's own value types do not change, so their fields go without names.
bool IsWrittenInOrder(const Type& type) { return type.GetFullName().starts_with("rt."); }

}  // namespace

template <class F>
std::string SceneWriter::Twice(F write) {
  _isFirstPass = true;
  write();
  _isFirstPass = false;
  _text.clear();
  write();
  if (_text.starts_with('\n')) _text.erase(0, 1);
  return std::move(_text) + "\n";
}

std::string SceneWriter::WriteObjects(std::span<const Ref<SceneObject>> roots) {
  return Twice([&] {
    for (const Ref<SceneObject>& root : roots) WriteObject(*root, 0);
  });
}

std::string SceneWriter::WriteAsset(EngineObject& asset) {
  const Type& type = asset.GetType();
  return Twice([&] {
    NewLine(0);
    _text += std::string(type.GetFullName()) + " " + Word(asset.GetName());
    WriteLabel(&asset);
    WriteFields(type, Type::Cast(&asset, type), 2, &GetUsualValues(type));
  });
}

void SceneWriter::NewLine(int indent) { _text += "\n" + std::string(indent, ' '); }

// Marks what is written, and prepares it for that the first time.
void SceneWriter::WriteLabel(Object* object) {
  if (!std::exchange(_own[object], true) && object->GetType().IsSubclassOf(ISaveCallbacks::StaticType())) {
    Guarded([&] { Cast<ISaveCallbacks>(object)->BeforeSave(); }, object);
  }
  auto label = _labels.find(object);
  if (_isFirstPass || label == _labels.end()) return;
  if (label->second == 0) label->second = ++_lastLabel;
  _text += " &" + std::to_string(label->second);
}

void SceneWriter::WriteObject(SceneObject& object, int indent) {
  if (Has(object.GetHideFlags(), HideFlags::NotSaved)) return;
  NewLine(indent);
  _text += "object " + Word(object.GetName());
  WriteLabel(&object);
  auto setting = [&](const char* key, const std::string& value) {
    NewLine(indent + 2);
    _text += std::string(key) + ": " + value;
  };
  if (!object.GetActiveSelf()) setting("active", "false");
  if (object.GetLayer() != 0) setting("layer", std::to_string(object.GetLayer()));
  if (!object.GetTag().empty()) setting("tag", Word(object.GetTag()));
  // What is told of its saving may change the object.
  for (const Ref<Component>& component : object.GetComponents(Component::StaticType())) {
    if (component) WriteComponent(*component, indent + 2);
  }
  for (const Ref<Transform>& child : std::vector(object.GetTransform()->GetChildren())) {
    if (child) WriteObject(*child->GetSceneObject(), indent + 2);
  }
}

void SceneWriter::WriteComponent(Component& component, int indent) {
  if (Has(component.GetHideFlags(), HideFlags::NotSaved)) return;
  const Type& type = component.GetType();
  size_t start = _text.size();
  NewLine(indent);
  _text += &type == &Transform::StaticType() ? "Transform" : std::string(type.GetFullName());
  WriteLabel(&component);
  size_t head = _text.size();
  if (!component.GetEnabled()) {
    NewLine(indent + 2);
    _text += "enabled: false";
  }
  WriteFields(type, Type::Cast(&component, type), indent + 2, &GetUsualValues(type));
  // A Transform that says nothing is there anyway.
  if (&type == &Transform::StaticType() && _text.size() == head && !_labels.contains(&component)) _text.resize(start);
}

const SceneWriter::Values& SceneWriter::GetUsualValues(const Type& type) {
  auto [entry, isNew] = _usual.try_emplace(&type);
  if (!isNew) return entry->second;
  Values values;
  std::string text = std::exchange(_text, {});
  try {
    Ref<Object> fresh = type.Make();
    void* self = Type::Cast(fresh.Get(), type);
    for (const AuthoredLayout::Part& part : AuthoredLayout::Of(type).GetParts()) {
      for (const AuthoredField& field : part.fields) {
        _text.clear();
        WriteValue(*field.type, field.member->AddressIn(type.Adjust(self, *part.owner)), 0, field.byReference);
        // Values with lines of their own are always written.
        if (_text.find('\n') == std::string::npos) values[field.member->name] = _text;
      }
    }
  } catch (...) {
    // Without one to compare with, everything is written.
    values.clear();
  }
  _text = std::move(text);
  return _usual[&type] = std::move(values);
}

void SceneWriter::WriteFields(const Type& type, const void* self, int indent, const Values* usual) {
  for (const AuthoredLayout::Part& part : AuthoredLayout::Of(type).GetParts()) {
    void* owner = type.Adjust(const_cast<void*>(self), *part.owner);
    for (const AuthoredField& field : part.fields) {
      size_t start = _text.size();
      NewLine(indent);
      _text += Word(field.member->name) + ":";
      size_t valueStart = _text.size();
      WriteValue(*field.type, field.member->AddressIn(owner), indent + 2, field.byReference);
      if (!usual) continue;
      auto found = usual->find(field.member->name);
      if (found != usual->end() && found->second == std::string_view(_text).substr(valueStart)) _text.resize(start);
    }
  }
}

// What follows "key:" or "-": a space and the value, or lines of their own.
void SceneWriter::WriteValue(const Type& type, const void* value, int indent, bool byReference) {
  const ContainerOps& ops = type.GetContainer();
  void* source = const_cast<void*>(value);
  switch (AuthoredLayout::StorageOf(type, byReference, true)) {
    case Storage::None:
      break;
    case Storage::Plain:
      _text += " ";
      WritePlain(type, value);
      break;
    case Storage::Record:
      WriteFields(type, value, indent, nullptr);
      break;
    case Storage::List:
      if (ops.size(value) == 0) _text += " []";
      for (size_t i = 0; i < ops.size(value); ++i) {
        NewLine(indent);
        _text += "-";
        WriteValue(ops.element(), ops.at(source, i), indent + 2, byReference);
      }
      break;
    case Storage::Optional:
      if (ops.size(value) == 0)
        _text += " none";
      else
        WriteValue(ops.element(), ops.at(source, 0), indent, byReference);
      break;
    case Storage::Map:
      if (ops.size(value) == 0) _text += " {}";
      for (size_t i = 0; i < ops.size(value); ++i) {
        NewLine(indent);
        WritePlain(ops.key(), ops.keyAt(value, i));
        _text += ":";
        WriteValue(ops.element(), ops.at(source, i), indent + 2, byReference);
      }
      break;
    case Storage::Reference:
      WriteReference(static_cast<EngineObject*>(ops.get(value)));
      break;
    case Storage::Owned:
      WriteOwned(type, ops.get(value), indent, byReference);
      break;
  }
}

void SceneWriter::WritePlain(const Type& type, const void* value) {
  const ContainerOps& ops = type.GetContainer();
  void* source = const_cast<void*>(value);
  switch (type.GetKind()) {
    case Kind::Bool:
      _text += *static_cast<const bool*>(value) ? "true" : "false";
      break;
    case Kind::String:
      _text += "\"" + ContentText::Escape(*static_cast<const std::string*>(value)) + "\"";
      break;
    case Kind::Enum:
      _text += EnumText(type, value);
      break;
    case Kind::Optional:
      if (ops.size(value) == 0)
        _text += "none";
      else
        WritePlain(ops.element(), ops.at(source, 0));
      break;
    case Kind::List:
      if (&type == &TypeOf<std::vector<uint8_t>>()) {
        _text += '"';
        for (uint8_t byte : *static_cast<const std::vector<uint8_t>*>(value)) _text += ToText(byte, "x2");
        _text += '"';
        break;
      }
      _text += "[";
      for (size_t i = 0; i < ops.size(value); ++i) {
        if (i) _text += ", ";
        WritePlain(ops.element(), ops.at(source, i));
      }
      _text += "]";
      break;
    case Kind::Map:
      _text += "{";
      for (size_t i = 0; i < ops.size(value); ++i) {
        if (i) _text += ", ";
        WritePlain(ops.key(), ops.keyAt(value, i));
        _text += ": ";
        WritePlain(ops.element(), ops.at(source, i));
      }
      _text += "}";
      break;
    case Kind::Record: {
      bool inOrder = IsWrittenInOrder(type);
      _text += inOrder ? "(" : "{";
      bool isFirst = true;
      for (const AuthoredLayout::Part& part : AuthoredLayout::Of(type).GetParts()) {
        void* owner = type.Adjust(source, *part.owner);
        for (const AuthoredField& field : part.fields) {
          if (!std::exchange(isFirst, false)) _text += inOrder ? " " : ", ";
          if (!inOrder) _text += Word(field.member->name) + ": ";
          WritePlain(*field.type, field.member->AddressIn(owner));
        }
      }
      _text += inOrder ? ")" : "}";
      break;
    }
    default:
      _text += FormatNumber(type, value, {});
  }
}

void SceneWriter::WriteReference(EngineObject* target) {
  if (!target || target->IsDestroyed()) return (void)(_text += " none");
  if (_isFirstPass) return (void)_labels.try_emplace(target, 0);
  if (_own.contains(target)) {
    int& label = _labels[target];
    if (label == 0) label = ++_lastLabel;
    _text += " &" + std::to_string(label);
    return;
  }
  std::string address = _assets.IsNull() ? "" : _assets->GetAddress(*target);
  if (address.empty())
    LogWarning("Left out, since it lies neither in the content nor at an address: " + target->ToString(), target);
  _text += address.empty() ? " none" : " @\"" + ContentText::Escape(address) + "\"";
}

void SceneWriter::WriteOwned(const Type& type, Object* object, int indent, bool byReference) {
  if (!object) return (void)(_text += byReference ? " none" : "");
  // The second field that refers to it names the label.
  if (_isFirstPass && _own.contains(object)) return (void)_labels.try_emplace(object, 0);
  if (!_isFirstPass && _labels.contains(object) && _labels[object] != 0) {
    _text += " &" + std::to_string(_labels[object]);
    return;
  }
  // A label alone would be read as a reference.
  if (byReference || _labels.contains(object)) _text += " !" + std::string(object->GetType().GetFullName());
  WriteLabel(object);
  WriteFields(object->GetType(), Type::Cast(object, object->GetType()), indent, nullptr);
}

}  // namespace rt
