/*
 * Links saved records into a tree and carries changes up through it. A child raises its event, and
 * the handler of its owner marks the owner, has it saved if it is a root and raises the owner's
 * event in turn. For a child that is stored on its own, the owner saves just that member before it
 * reports. Marking, writing and reading go down the tree instead, by a Pass that VisitMembers
 * leads over the members.
 */
#include "world/simworld/entity/data/ObservableRecord.h"

#include "engine/core/Describe.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(ObservableRecord, RT_BASES(Keelmoor::ISavable));

using Keelmoor::KmHelper;

void ObservableRecord::SetKmId(std::string id) {
  if (id == _kmId) return;
  // The record bears the new id before TryUpdateId runs, so the old one is kept for that call.
  std::string old = std::exchange(_kmId, std::move(id));
  KmHelper::TryUpdateId(this, old);
  Report("KmId");
}

void ObservableRecord::SetParent(Node parent) {
  // A record that was just read has no parent, so the SetParent(nullptr) in WatchChild ends here,
  // and the mark from Expect lasts until a real parent comes.
  if (parent == _kmParent.Lock()) return;
  _kmParent = parent;
  // At any other place than its own, what lies below it must be written anew.
  if (!std::exchange(_isStoredBelowNextParent, false)) SetDirty(true, true);
}

void ObservableRecord::Expect(const Node& stored) {
  if (auto record = rt::Cast<ObservableRecord>(stored)) record->_isStoredBelowNextParent = true;
}

void ObservableRecord::SetDirty(bool dirty, bool recursively) {
  _kmIsDirty = dirty;
  if (!recursively) return;
  Pass pass(*this, dirty);
  VisitMembers(pass);
}

void ObservableRecord::Invalidate(bool recursively) {
  SetDirty(true, recursively);
  // The event carries only a view of the name, so a copy is passed in case a listener changes the
  // id.
  if (!_kmId.empty() && KmHelper::GetSerializer(this)) Report(std::string(_kmId));
}

void ObservableRecord::AfterSerialize(Keelmoor::Serializer& serializer, Keelmoor::SerializeContext& ctx) {
  Pass pass(*this, Pass::Step::Write, serializer, ctx);
  VisitMembers(pass);
}

void ObservableRecord::AfterDeserialize(Keelmoor::Serializer& serializer, Keelmoor::SerializeContext& ctx) {
  Pass pass(*this, Pass::Step::Read, serializer, ctx);
  VisitMembers(pass);
}

void ObservableRecord::AddPropertyChanged(Keelmoor::PropertyChangeEventHandler handler) {
  _propertyChanged.Add(std::move(handler));
}
void ObservableRecord::RemovePropertyChanged(const Keelmoor::PropertyChangeEventHandler& handler) {
  _propertyChanged.Remove(handler);
}

void ObservableRecord::OnPropertyChanged(std::string_view name) {
  // A listener may drop the last reference to this record while it is still at work here.
  rt::Ref self(this);
  KmHelper::SaveIfRoot(self);
  Report(name);
}

void ObservableRecord::Pass::Mark(const Node& member) {
  // One that another record has taken over is that one's concern.
  if (member && (!member->GetKmParent() || _owner.IsOwnerOf(*member))) member->SetDirty(_dirty, true);
}

void ObservableRecord::Report(std::string_view name) {
  _kmIsDirty = true;
  _propertyChanged.Raise(this, name);
}

void ObservableRecord::WatchChild(Node child, const char* name, Saved how) {
  if (!child) return;
  if (child->GetKmId() != name) {
    // A linked record would ask the store to move what it has below its former owner.
    KmHelper::KeepFormerPlace(*child);
    child->SetParent(nullptr);
    child->SetKmId(name);
  }
  KmHelper::SetChild(this, child);
  // Both handlers are taken off first, so that a child that is linked again, or is now saved the
  // other way, does not report a change twice.
  for (Saved each : {Saved::Inside, Saved::Separately}) child->RemovePropertyChanged(GetChildHandler(each));
  child->AddPropertyChanged(GetChildHandler(how));
}

void ObservableRecord::UnwatchChild(const Node& child, std::string_view name, Saved how) {
  // It may be another member of this record by now.
  if (!child || (IsOwnerOf(*child) && child->GetKmId() != name)) return;
  child->RemovePropertyChanged(GetChildHandler(how));
  // Another record may have taken it over.
  if (!IsOwnerOf(*child)) return;
  // What waits to be saved of it belongs at its place here.
  if (auto store = KmHelper::GetSerializer(child)) store->GetAsyncIO()->ForceRun();
  child->SetParent(nullptr);
  KmHelper::ForgetFormerPlace(*child);
}

bool ObservableRecord::IsOwnerOf(const Keelmoor::ISavable& child) const {
  return child.GetKmParent().GetObject() == this;
}

Keelmoor::PropertyChangeEventHandler ObservableRecord::GetChildHandler(Saved how) {
  // The weak reference keeps a child that outlives its owner from holding that owner in memory.
  return {rt::WeakRef(this),
          how == Saved::Inside ? &ObservableRecord::OnChildChanged : &ObservableRecord::OnSeparateChildChanged};
}

void ObservableRecord::OnChildChanged(Node child, std::string_view) {
  // The owner reports the child's id, not the property that changed in it: a new Level in the
  // child Shade is reported as Shade.
  if (IsOwnerOf(*child)) OnPropertyChanged(std::string(child->GetKmId()));
}

void ObservableRecord::OnSeparateChildChanged(Node child, std::string_view) {
  if (!IsOwnerOf(*child)) return;
  rt::Ref self(this);
  const std::string name = child->GetKmId();
  // This pass has the step SaveOne, which saves the member of this name. It works only for members
  // that VisitMembers names with Separate.
  Pass pass(*this, name);
  VisitMembers(pass);
  // The body of this record is unchanged, so it is reported without the save that
  // OnPropertyChanged would ask for.
  Report(name);
}

}  // namespace Kestrum::Nimbo::SimWorld
