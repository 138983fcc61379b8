/*
 * Tracks whether a collection node is dirty, and decides in which context its content is stored.
 * TrySave serves a save of the owner that is already running and hands its context on; a single
 * change comes without one, and RunInContext then starts an action for it. TrySave leaves the node
 * dirty when it finds no parent or serializer.
 */
#include "saving/keelmoor/collections/ObservableCollection.h"

#include "engine/core/Describe.h"
#include "saving/keelmoor/KmHelper.h"
#include "saving/keelmoor/Serializer.h"

namespace Keelmoor {

RT_CLASS(ObservableCollection, RT_BASES(ISavable));

ObservableCollection::ObservableCollection(std::string kmid, bool saveSeparately)
    : _kmid(std::move(kmid)), _saveSeparately(saveSeparately) {
  if (_kmid.empty()) throw rt::ArgumentNullException("kmid");
}

void ObservableCollection::SetDirty(bool dirty, bool recursively) {
  _isDirty = dirty;
  // A record that moves is written anew at its new place, and only what is dirty below it goes along.
  if (dirty && recursively) SetItemsDirty();
}

// A collection that is not saved separately writes nothing here and is only marked, since its
// content travels in the owner's record.
void ObservableCollection::TrySave(rt::Ref<Serializer> serializer, SerializeContext& ctx) {
  if (!_isDirty || !GetKmParent()) return;
  if (!serializer) serializer = FindSerializer();
  if (!serializer) return;
  rt::Ref self(this);
  auto segment = ctx.Path->UsePush(_kmid, PathBuilder::Type::Property);
  if (_saveSeparately) TrySaveSeparatelyByEvent(*serializer, ctx);
  ctx.MarkSaved(this);
}

rt::Ref<Serializer> ObservableCollection::FindSerializer() const { return KmHelper::GetSerializer(GetKmParent()); }

void ObservableCollection::RunInContext(Serializer& serializer, SerializeContext* ctx,
                                        rt::Action<Serializer&, SerializeContext&> work) {
  // A queued job holds the serializer by reference, so that must outlive it; a context that has
  // already returned drops the work.
  if (!ctx)
    serializer.FreshActionByPolicy(this, [&serializer, work](SerializeContext& fresh) { work(serializer, fresh); });
  else if (!ctx->GetIsReturned())
    work(serializer, *ctx);
}

}  // namespace Keelmoor
