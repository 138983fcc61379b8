/*
 * Works out which fields of a described type are authored and how their values are stored, and
 * caches the result on the type. Of builds a layout on first request through Add, which classifies
 * fields with StorageOf and separately lists those in which MayRefer finds a Ref. Both helpers ask
 * Of about nested records, so building one layout can build others.
 */
#include "engine/scene/internal/AuthoredLayout.h"

#include "engine/core/Describe.h"
#include "engine/core/EngineObject.h"

namespace rt {

RT_CLASS(ISaveCallbacks);

const Tag Serialized{"Serialized"};
const Tag NotSerialized{"NotSerialized"};
const Tag ByReference{"ByReference"};
const Tag Serializable{"Serializable"};

const AuthoredLayout& AuthoredLayout::Of(const Type& type) {
  if (!type.GetAuthoredLayout()) {
    auto* layout = new AuthoredLayout;
    // Put on the type before Add fills it, so a type that reaches itself, say through a list of
    // its own kind, gets this unfinished layout instead of recursing for ever. IsEmpty and IsPlain
    // are both false until Add ends, so StorageOf answers Record.
    type.GetAuthoredLayout().reset(layout);
    layout->Add(type);
    layout->_isComplete = true;
  }
  return static_cast<const AuthoredLayout&>(*type.GetAuthoredLayout());
}

void AuthoredLayout::Add(const Type& type) {
  auto ancestors = type.GetAncestors();
  bool isPlain = true;
  // Backwards, so that bases come first; Find relies on this order.
  for (size_t i = ancestors.size(); i-- > 0;) {
    Part part{ancestors[i].type, {}};
    for (const Member& member : part.owner->GetOwnMembers()) {
      if (member.kind != MemberKind::Field) continue;
      // Noted before the authored filter, so ForEachReference also reaches hidden and
      // NotSerialized fields.
      if (!member.readOnly && MayRefer(member.GetType())) _references.emplace_back(part.owner, &member);
      bool isMarked = member.Find(Serialized);
      bool byReference = member.Find(ByReference);
      Storage storage = Storage::None;
      if (!member.readOnly && !member.Find(NotSerialized) && (!member.hidden || isMarked || byReference)) {
        storage = StorageOf(member.GetType(), byReference, isMarked);
      }
      // Even a field that is left out stops the type from being plain, since copying the whole
      // value would take that field along.
      isPlain = isPlain && storage == Storage::Plain;
      _hasOwned = _hasOwned || (storage == Storage::Owned && !byReference) ||
                  (storage == Storage::Record && Of(member.GetType())._hasOwned);
      if (storage != Storage::None) part.fields.push_back({&member, &member.GetType(), storage, byReference});
    }
    if (!part.fields.empty()) _parts.push_back(std::move(part));
  }
  _isPlain = isPlain && !_parts.empty();
}

Storage AuthoredLayout::StorageOf(const Type& type, bool byReference, bool isMarked) {
  // A list of ints is Plain as a whole, while a list of non-plain records is a List.
  auto ofItems = [&](Storage own) {
    Storage item = StorageOf(type.GetContainer().element(), byReference, isMarked);
    return item == Storage::None || item == Storage::Plain ? item : own;
  };
  switch (type.GetKind()) {
    case Kind::Record: {
      const AuthoredLayout& layout = Of(type);
      return layout.IsEmpty() ? Storage::None : layout.IsPlain() ? Storage::Plain : Storage::Record;
    }
    case Kind::List: return ofItems(Storage::List);
    case Kind::Optional: return isMarked ? ofItems(Storage::Optional) : Storage::None;
    case Kind::Map: return isMarked ? ofItems(Storage::Map) : Storage::None;
    case Kind::Ref:
    case Kind::WeakRef: {
      const Type& target = type.GetContainer().element();
      if (target.IsSubclassOf(EngineObject::StaticType())) return Storage::Reference;
      return byReference || target.Find(Serializable) ? Storage::Owned : Storage::None;
    }
    case Kind::Object:
    case Kind::Box:
    case Kind::Opaque: return Storage::None;
    default: return Storage::Plain;
  }
}

bool AuthoredLayout::MayRefer(const Type& type) {
  switch (type.GetKind()) {
    case Kind::Ref: return true;
    case Kind::Record: return !Of(type)._references.empty();
    case Kind::List:
    case Kind::Map:
    case Kind::Optional: return MayRefer(type.GetContainer().element());
    default: return false;
  }
}

AuthoredLayout::Found AuthoredLayout::Find(std::string_view name) const {
  // Current names in all parts win over former ones: if one field was renamed from "speed" and
  // another is now called "speed", the latter is found. Within a pass, derived classes come first.
  for (bool former : {false, true}) {
    for (size_t i = _parts.size(); i-- > 0;) {
      for (const AuthoredField& field : _parts[i].fields) {
        const char* given = former ? field.member->formerName : field.member->name;
        if (given && given == name) return {_parts[i].owner, &field};
      }
    }
  }
  return {};
}

}  // namespace rt
