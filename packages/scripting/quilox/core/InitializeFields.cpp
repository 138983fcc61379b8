/*
 * Walks the described fields of an object by reflection to initialise what they hold, to note its
 * variables, or to copy it. Initialising and noting share one walk, which sees only fields that
 * hold a Ref directly, not lists of them. An option object met on the way can initialise its own
 * fields in the same manner, so the context travels down the tree. Copying has a walk of its own
 * that also enters lists.
 */
#include "scripting/quilox/core/InitializeFields.h"

#include "engine/core/Describe.h"
#include "engine/scene/content/Authored.h"
#include "scripting/quilox/core/Attributes.h"
#include "scripting/quilox/core/Instruction.h"
#include "scripting/quilox/core/TickMemory.h"

namespace Quillfox {

RT_CLASS(FieldInitializer, RT_BASES(IRequireInitialize), RT_MARK(rt::Serializable));

namespace {

// The mark counts only for the class that carries it: just its own members are searched, so
// derived classes do not inherit it.
bool IsLeftToTheClass(const rt::Type& type) {
  return std::ranges::any_of(type.GetOwnMembers(), [](const rt::Member& line) {
    return line.kind == rt::MemberKind::None && line.Find(IgnoreCodeGenerationAttribute);
  });
}

// Instructions and units need more than a context, and engine objects are only pointed at.
bool BelongsToField(const rt::Object* object) {
  return !rt::Is<Instruction>(object) && !rt::Is<IBasicLogicUnit>(object) && !rt::Is<rt::EngineObject>(object);
}

// Calls `visit(field, address)` for each described field that holds a Ref, those of the bases first.
template <class F>
void ForEachRefField(rt::Object& owner, F visit) {
  auto ancestors = owner.GetType().GetAncestors();
  // The ancestors come with the most derived class first, hence the count down: of three, the
  // indices 2, 1 and 0 are visited.
  for (size_t i = ancestors.size(); i-- > 0;) {
    const rt::Type& type = *ancestors[i].type;
    if (type.IsInterface() || IsLeftToTheClass(type)) continue;
    for (const rt::Member& field : type.GetOwnMembers()) {
      // A base may lie at another offset within the object, so the owner is cast to the declaring
      // class before the field's address is taken.
      if (field.kind == rt::MemberKind::Field && field.GetType().GetKind() == rt::Kind::Ref)
        visit(field, field.AddressIn(rt::Type::Cast(&owner, type)));
    }
  }
}

void InitializeField(const rt::Member& field, void* address, const InitializeContext& ctx, bool onlyEssentials) {
  if (field.Find(IgnoreCodeGenerationAttribute)) return;
  auto value = rt::Cast<IRequireInitialize>(field.GetType().GetContainer().get(address));
  if (!value || !BelongsToField(value.GetObject())) return;
  value->Initialize(ctx.WithName(field.name), onlyEssentials);
  if (!field.Find(WritableAttribute)) return;
  // A throw from here ends the walk and leaves the later fields uninitialised. For an instruction,
  // the Guarded call in Initialize takes it.
  if (auto variable = rt::Cast<IVariableReference>(value)) variable->CheckWritable();
}

}  // namespace

void InitializeFields(rt::Object& owner, const InitializeContext& ctx, bool onlyEssentials) {
  ForEachRefField(owner, [&](auto& field, void* address) { InitializeField(field, address, ctx, onlyEssentials); });
}

// A mark on a single field has no effect here, unlike in InitializeField, but a marked class is
// still skipped. Empty fields leave no note.
void NoteVariables(rt::Object& owner, TickMemory& memory) {
  ForEachRefField(owner, [&](const rt::Member& field, void* address) {
    auto variable = rt::Cast<IVariableReference>(field.GetType().GetContainer().get(address));
    if (!variable) return;
    memory.AddAddress(address);
    variable->NoteTickMemory(memory);
  });
}

void FieldInitializer::Initialize(const InitializeContext& ctx, bool onlyEssentials) {
  // The context is kept before the fields are initialised, so GetCurrentContext can answer even if
  // one of them throws.
  _engineObject = ctx.EngineObject;
  _errorCollector = ctx.ErrorCollector;
  _name = ctx.OptionalName;
  InitializeFields(*this, ctx, onlyEssentials);
}

// The field already shares its objects with the original when this is called, and only the
// accepted ones are replaced by copies. A list of a and b where only a is a part ends as a copy of
// a, followed by the shared b.
static void CopyParts(const rt::Type& type, void* field, bool (*isPart)(const rt::Object*)) {
  const rt::ContainerOps& ops = type.GetContainer();
  if (type.GetKind() == rt::Kind::List) {
    for (size_t i = 0; i < ops.size(field); ++i) CopyParts(ops.element(), ops.at(field, i), isPart);
  } else if (type.GetKind() == rt::Kind::Ref) {
    rt::Ref<rt::Object> part = ops.get(field);
    if (part && isPart(part.Get())) ops.set(field, CopyWith(*part, isPart).Get());
  }
}

// Parts are copied recursively without a record of those already done. A part reached by two
// fields becomes two copies, and accepted parts must not refer to each other in a ring, or the
// recursion would not end.
rt::Ref<rt::Object> CopyWith(rt::Object& original, bool (*isPart)(const rt::Object*)) {
  rt::Ref<rt::Object> copy = original.GetType().Make();
  for (const rt::Type::Ancestor& ancestor : original.GetType().GetAncestors()) {
    for (const rt::Member& field : ancestor.type->GetOwnMembers()) {
      if (field.kind != rt::MemberKind::Field) continue;
      void* target = field.AddressIn(rt::Type::Cast(copy.Get(), *ancestor.type));
      field.GetType().GetOps().assign(target, field.AddressIn(rt::Type::Cast(&original, *ancestor.type)));
      CopyParts(field.GetType(), target, isPart);
    }
  }
  return copy;
}

}  // namespace Quillfox
