/*
 * Turns authored entries into boxed values and writes them into the fields of components.
 * WriteInto chooses an entry by class and name, makes sure its values are converted, looks each
 * field up through InjectCache and widens the value to the field's type before setting it.
 * SSimpleData keeps the same kind of values for lookup by key instead. Both hold converted values
 * until a final Rest clears them.
 */
#include "sub-apps/frwk/data/SECSData.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/text/Format.h"
#include "engine/core/text/Text.h"
#include "services/zqv/log/Log.h"

namespace Ferrowick {
namespace {

// Authors know two kinds of numbers. A field may have a wider one, or an enumeration.
rt::Box Widen(const rt::Box& value, const rt::Type& type) {
  const int* whole = value.TryGet<int>();
  const float* real = value.TryGet<float>();
  // The enumeration is filled through its underlying number type: the inner Widen turns the int
  // into that type, and Assign stores it in the new box.
  if (type.GetKind() == rt::Kind::Enum && whole) {
    const rt::Type& number = type.GetContainer().element();
    rt::Box result = rt::Box::Of(type);
    number.Assign(result.GetData(), Widen(value, number));
    return result;
  }
  if (type.GetKind() == rt::Kind::Int64 && whole) return int64_t(*whole);
  if (type.GetKind() == rt::Kind::Float && whole) return float(*whole);
  // A double takes either kind. A float keeps its own rounding, so an authored 0.1 arrives as
  // about 0.1000000015.
  if (type.GetKind() == rt::Kind::Double && (whole || real)) return whole ? double(*whole) : double(*real);
  // Nothing is narrowed: a float meant for an int field goes on unchanged.
  return value;
}

// Gives the list the items of another kind of list.
void CopyItems(const rt::Box& value, rt::Box& list) {
  // An empty box has no type, so that is tested before the kind is asked for.
  if (!value.GetType() || value.GetType()->GetKind() != rt::Kind::List)
    throw rt::InvalidCastException("the value is no list");
  const rt::ContainerOps& from = value.GetType()->GetContainer();
  const rt::ContainerOps& to = list.GetType()->GetContainer();
  size_t size = from.size(value.GetData());
  // A list of fixed size must match exactly: three values for an array of four throw before any
  // item is copied.
  if (!to.fixedSize)
    to.resize(list.GetData(), size);
  else if (to.fixedSize != size)
    throw rt::InvalidCastException("the list has another length");
  for (size_t i = 0; i < size; ++i) {
    // Each item gets a box of its own so that Widen can treat it like a single value; a list of
    // ints can thus fill a list of floats.
    rt::Box item(from.element(), from.at(const_cast<void*>(value.GetData()), i));
    to.element().Assign(to.at(list.GetData(), i), Widen(item, to.element()));
  }
}

}  // namespace

void SECSDataItem::InitCache() {
  // The old flag is read and set in one step, so OnCreated and each WriteInto may call this, and
  // just the first call converts. Later edits to the fields do not reach the cache.
  if (!std::exchange(_inited, true)) FieldCache = SECSDataItemField::ConvertAll(fields);
}

void SECSDataItem::CheckFieldNames(const std::vector<std::string>& names) const {
  for (const SECSDataItemField& field : fields) {
    if (std::find(names.begin(), names.end(), field.fieldName) == names.end())
      rt::LogError("名为：" + typeName + "的SECSData包含了目标类型不存在的字段名：" + field.fieldName);
  }
}

void SECSData::OnCreated() {
  for (SECSDataItem& entry : entries) entry.InitCache();
}

SECSDataItem* SECSData::GetData(const std::string& typeFullName, const std::string& name) {
  // "Game.Menu+Panel" becomes "Menu+Panel" here and "Panel" on the next line. Without a separator
  // rfind gives npos, and npos + 1 is 0, so the whole name stays.
  std::string shortName = typeFullName.substr(typeFullName.rfind('.') + 1);
  shortName = shortName.substr(shortName.rfind('+') + 1);
  // All entries are tried with the full name first, so a full match wins over a short one that
  // stands earlier. A component with a name needs an entry with exactly that compName.
  for (const std::string& typeName : {typeFullName, shortName}) {
    auto found = std::find_if(entries.begin(), entries.end(), [&](const SECSDataItem& entry) {
      return entry.typeName == typeName && (rt::IsBlank(name) || entry.compName == name);
    });
    if (found != entries.end()) return &*found;
  }
  return nullptr;
}

void SECSData::WriteInto(rt::Object& component, const std::string& name) {
  std::string className(component.GetType().GetFullName());
  SECSDataItem* item = GetData(className, name);
  if (!item) return;
  const InjectFieldInfo& info = InjectCache::GetCacheFields(component.GetType());
  item->CheckFieldNames(info.names);
  // Covers a write that comes before OnCreated.
  item->InitCache();
  for (const SECSDataItemField& field : item->fields) {
    const rt::Type::Found* target = info.Find(field.fieldName);
    // CheckFieldNames has already logged this name.
    if (!target) continue;
    const rt::Box& value = item->FieldCache[field.fieldName];
    // A missing single reference leaves the field as it was; null items within an array are not
    // looked for.
    if (field.type == FieldType::Object && !field.objRef) {
      ZQV::Log::Warning("className: " + className + ", fieldName: " + field.fieldName + ", go: " + GetName() +
                        "  is null");
      continue;
    }
    try {
      Write(*target, component, value);
    } catch (...) {
      // The first failure ends the loop, and fields written before it keep their new values. The
      // original exception goes along as the cause.
      throw rt::InvalidCastException(
          rt::Format("className: {0}\nfieldName: {1}\ngo: {2}", className, field.fieldName, GetSceneObject()),
          std::current_exception());
    }
  }
}

void SECSData::Write(const rt::Type::Found& field, rt::Object& component, const rt::Box& value) {
  // The field belongs to the part of the object that its declaring class makes up, which with
  // several bases need not begin at the component's own address.
  void* self = rt::Type::Cast(&component, *field.owner);
  if (field->GetType().GetKind() != rt::Kind::List) return field->Set(self, Widen(value, field->GetType()));
  // The field's present list supplies the item type and, for a fixed array, the length that
  // CopyItems checks against.
  rt::Box list = field->Get(self);
  CopyItems(value, list);
  field->Set(self, list);
}

// Values may refer to this very object.
void SECSData::Rest(bool forGood) {
  if (!forGood) return;
  for (SECSDataItem& entry : entries) entry.FieldCache.clear();
}

rt::Box SSimpleData::GetValue(const std::string& key) {
  if (!_inited) ReInit();
  auto found = _cache.find(key);
  return found == _cache.end() ? rt::Box() : found->second;
}

void SSimpleData::ReInit() {
  _inited = true;
  _cache = SECSDataItemField::ConvertAll(fields);
}

void SSimpleData::OnCreated() {
  if (!_inited) ReInit();
}

// Values may refer to this very object.
void SSimpleData::Rest(bool forGood) {
  if (forGood) _cache.clear();
}

RT_CLASS(SECSDataItem, RT_FIELD(typeName), RT_FIELD(compName), RT_FIELD(fields));
RT_CLASS(SECSData, RT_BASES(rt::Component), RT_FIELD(entries));
RT_CLASS(SSimpleData, RT_BASES(rt::Component), RT_FIELD(fields));

}  // namespace Ferrowick
