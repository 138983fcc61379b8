/*
 * Changes lists whose item type is known only at run time. The untyped methods work on the vector
 * through an ItemsView, whose container functions resize it and find its items, and raise the
 * version so that a walk under way notices.
 */
#include "scripting/quilox/variables/List.h"

#include "engine/core/Describe.h"
#include "engine/scene/content/Authored.h"

namespace Quillfox {

RT_CLASS(IEaseEvaluator);
RT_CLASS(Collection, RT_MARK(rt::Serializable));
RT_CLASS(UntypedList, RT_BASES(Collection));

void* ItemsView::GetAddress(int index) const {
  if (index < 0 || index >= GetCount()) throw rt::ArgumentOutOfRangeException("index");
  return _type->GetContainer().at(_items, index);
}

// The end is exclusive. Inserting passes the count plus one, so that an index equal to the count
// appends.
size_t UntypedList::Checked(int index, size_t end) {
  if (index < 0 || size_t(index) >= end) throw rt::ArgumentOutOfRangeException("index");
  return index;
}

void UntypedList::CheckVersion(uint32_t version) const {
  if (version != _version) throw rt::InvalidOperationException("the list was changed while it was walked");
}

void UntypedList::SetRaw(int index, const rt::Box& item) {
  ItemsView view = GetView();
  view.GetItemType().Assign(view.GetAddress(index), item);
  ++_version;
}

void UntypedList::InsertRaw(int index, const rt::Box& item) {
  ItemsView view = GetView();
  int count = GetCount();
  Checked(index, count + 1);
  auto resize = view._type->GetContainer().resize;
  resize(view._items, count + 1);
  // The item goes into the new last slot first. A box of the wrong type thus fails before any item
  // has moved, and shrinking restores the list.
  try {
    SetRaw(count, item);
  } catch (...) {
    resize(view._items, count);
    throw;
  }
  // Moves items up from the back so that none is overwritten early: inserting x at 1 in {a, b, c}
  // gives {a, b, b, c}, then {a, x, b, c}.
  for (int i = count; i > index; --i) SetRaw(i, view[i - 1]);
  SetRaw(index, item);
}

void UntypedList::RemoveAt(int index) {
  ItemsView view = GetView();
  // Throws for a bad index, also on an empty list, before anything changes.
  rt::Box droppedLast = view[index];
  int last = GetCount() - 1;
  for (int i = index; i < last; ++i) SetRaw(i, view[i + 1]);
  view._type->GetContainer().resize(view._items, last);
  ++_version;
}

void UntypedList::Clear() {
  ItemsView view = GetView();
  view._type->GetContainer().resize(view._items, 0);
  ++_version;
}

}  // namespace Quillfox
