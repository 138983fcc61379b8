/*
 * Carries out saves, deletes, renames and reads of records in a save tree. A request first becomes
 * an Operation, which holds its node and a write or a read; RunSync runs it at once, RunAsync
 * queues it as a job, and RunByPolicy picks one of the two. Run lends it a pooled context that
 * stands at its path. Saving a node calls its hooks, which can come back through Save or
 * SaveObject with one more segment on that path. A failure marks the context first, and then a
 * hook decides whether the error goes on.
 */
#include "saving/keelmoor/Serializer.h"

#include <fmt/format.h>

#include <charconv>

#include "engine/core/Log.h"
#include "saving/keelmoor/KmHelper.h"
#include "saving/stowbin-hybrid/StowbinSerializer.h"

namespace Keelmoor {
namespace {

constexpr int kMaxRetained = 10;
// A damaged order must not make a list of billions.
constexpr int64_t kMaxAbsentItems = 1 << 16;

// By the time a hook calls this, the segments pushed inside the failed step are popped again, so
// the message names the record whose step failed. The original error goes along as the cause.
[[noreturn]] void Fail(const char* where, SerializeContext& ctx, std::exception_ptr error) {
  std::string_view path = ctx.Path ? ctx.Path->AsSpan() : "(empty)";
  throw KeelmoorSerializeException(fmt::format("serializatin failed on: {}{}", where, path), error);
}

void Require(bool isThere, const char* name) {
  if (!isThere) throw rt::ArgumentNullException(name);
}
const std::string& RequireId(const rt::Ref<ISavable>& node, const char* name) {
  Require(node && !node->GetKmId().empty(), name);
  return node->GetKmId();
}
rt::Ref<ISavable> NodeOf(const rt::Box& value) { return rt::Cast<ISavable>(value.GetObject()); }

// The whole text must be a number: "12" gives 12, while "12a" and an empty text give nothing. "-1"
// does give -1, so callers check the range.
std::optional<int> IndexOf(std::string_view id) {
  int index = 0;
  auto [end, error] = std::from_chars(id.begin(), id.end(), index);
  return error == std::errc() && end == id.end() ? std::optional(index) : std::nullopt;
}

// Lets a delegate be the subject of a job.
struct SameAction {
  Serializer::Work action;
  bool operator==(const SameAction&) const = default;
  RT_TEMPLATE_RECORD(SameAction)
};

}  // namespace

// Takes off one layer only: a Ref or an Optional gives its element type, and any other type comes
// back as it is.
const rt::Type& SavedValue::Unwrap(const rt::Type& type) {
  bool isWrapped = type.GetKind() == rt::Kind::Ref || type.GetKind() == rt::Kind::Optional;
  return isWrapped ? type.GetContainer().element() : type;
}

// The pool creates nothing in its constructor, so CreateContext first runs when an action needs a
// context, not while this object is being built. Path builders are cleared when they are returned;
// contexts need no such function, because Run ends each action with Finish.
Serializer::Serializer()
    : ContextBuilderPool(rt::New<DefaultImpl::DefaultObjectPool<SerializeContext>>([this] { return CreateContext(); },
                                                                                   nullptr, kMaxRetained)),
      PathBuilderPool(rt::New<DefaultImpl::DefaultObjectPool<PathBuilder>>(
          [] { return std::make_unique<PathBuilder>(); }, &PathBuilder::Clear, kMaxRetained)) {}

rt::Ref<IIdGenerator> Serializer::GetIdGenerator() {
  if (_idGen) return _idGen;
  return DefaultImpl::DefaultIdGenerator::GetDefault();
}

// ---- Failures

void Serializer::DefaultOnActionFailed(SerializeContext& ctx, std::exception_ptr error) {
  Fail("DefaultOnActionFailed, at path:  ", ctx, error);
}
void Serializer::OnSaveObjectFailed(SerializeContext& ctx, std::exception_ptr error) {
  Fail("OnSaveObjectFailed, at path:  ", ctx, error);
}
void Serializer::OnDeleteFailed(SerializeContext& ctx, std::exception_ptr error) {
  Fail("OnDeleteFailed, at path:  ", ctx, error);
}
void Serializer::OnDeleteAllFailed(SerializeContext& ctx, std::exception_ptr error) {
  Fail("OnDeleteAllFailed, at path: ", ctx, error);
}
void Serializer::OnUpdateIdFailed(SerializeContext& ctx, std::exception_ptr error) {
  Fail("OnUpdateIdFailed, at path:  ", ctx, error);
}
void Serializer::OnUpdateOrderFailed(SerializeContext& ctx, std::exception_ptr error) {
  Fail("OnUpdateOrderFailed, at path:  ", ctx, error);
}

// Does nothing once the context is returned. The context is marked as failed before the hook runs,
// so a hook that returns normally swallows the error, but the action still counts as failed. A
// hook that throws passes the error to the enclosing attempt, which calls its own hook; an error
// deep in a tree may thus be wrapped once per level.
template <class F>
void Serializer::Attempt(SerializeContext& ctx, Hook onFailed, F write) {
  if (ctx._isReturned) return;
  try {
    write();
  } catch (...) {
    ctx.Fail();
    (this->*onFailed)(ctx, std::current_exception());
  }
}

// ---- The passes

void Serializer::BeforeSerialize(ISavable& obj) { obj.BeforeSerialize(*this); }

// The members saved separately are written before the node is marked. If one of them fails, the
// node is not marked as saved, whether the error was thrown or swallowed.
void Serializer::AfterSerialize(ISavable& obj, SerializeContext& ctx) {
  obj.AfterSerialize(*this, ctx);
  ctx.MarkSaved(&obj);
}

// The flag is cleared last, since setting the id and order or running the hook may have set it,
// and a node just read has nothing to save.
void Serializer::AfterDeserialize(ISavable& obj, SerializeContext& ctx) {
  obj.AfterDeserialize(*this, ctx);
  obj.SetDirty(false, false);
}

void Serializer::DoSaveObject(const SavedValue& obj, SerializeContext& ctx) {
  // An empty value has no record, so saving it removes the one stored at this path.
  if (obj.value.IsEmpty()) return DeleteRecord(ctx);
  Attempt(ctx, &Serializer::OnSaveObjectFailed, [&] {
    Node node = NodeOf(obj.value);
    // The order matters: the old contents are copied here first, so that what is written
    // afterwards replaces the copy and not the other way round. A value that is no node skips this
    // and the hooks.
    if (node) {
      TakeAlong(*node, ctx);
      BeforeSerialize(*node);
    }
    DoSaveObjectImpl(obj.value, *obj.declared, ctx);
    if (node) AfterSerialize(*node, ctx);
  });
}

// What lies below a record that has moved comes along as it is stored, also what cannot be written now because its class
// is missing or its saving is held up.
void Serializer::TakeAlong(ISavable& node, SerializeContext& ctx) {
  // A null pointer means that the node never moves, and a null place that its record already lies
  // where it belongs.
  auto* former = node.FormerPlace();
  if (!former || !*former) return;
  DoCopy(**former, ctx);
  // It may have moved on since, and then lies here.
  std::shared_ptr<const StoredPlace> here;
  if (!ctx.IsAtItsPlace(&node)) here = std::make_shared<StoredPlace>(this, ctx.Path->ToString());
  // This waits for success because a failed action may be rolled back; the former place must then
  // still be known, so that the next save copies from it again.
  ctx.AfterSuccess([node = Node(&node), here] { *node->FormerPlace() = here; });
}

rt::Box Serializer::DoRead(const rt::Type& declared, SerializeContext& ctx, int& order) {
  rt::Box value = DoReadImpl(declared, ctx, order);
  if (Node node = NodeOf(value)) {
    // Only the first segment of a path is an escaped id. A root read at "a%2Eb" gets the id "a.b",
    // while a node further down keeps its segment unchanged as its id. Id and order are set before
    // AfterDeserialize, so the node's hook can rely on them.
    std::string id = ctx.Path->GetSegmentString(-1);
    node->SetKmId(ctx.Path->GetSegmentCount() > 1 ? id : UnescapeKmId(id));
    if (auto ordered = rt::Cast<ISaveWithOrder>(node)) ordered->SetKmOrder(order);
    AfterDeserialize(*node, ctx);
  }
  return value;
}

// For a value outside a collection; a stored order is dropped.
rt::Box Serializer::Read(const rt::Type& declared, SerializeContext& ctx) {
  int order = 0;
  return DoRead(SavedValue::Unwrap(declared), ctx, order);
}

std::vector<Serializer::ItemRecord> Serializer::ReadRecords(const rt::Type& declared, SerializeContext& ctx,
                                                            std::vector<std::string>* unread) {
  std::vector<ItemRecord> records;
  for (const std::string& id : DoListItems(ctx)) {
    // Declared outside the try block, so that the path still stands at the item while the handlers
    // below log it or drop it.
    auto segment = ctx.Path->UsePush(id, Segment::Collection);
    try {
      ItemRecord record{id};
      record.item = DoRead(SavedValue::Unwrap(declared), ctx, record.order);
      records.push_back(std::move(record));
    } catch (const Stowbin::UnknownMemberException& error) {
      // Without a list to note the id in, a missing class ends the whole read. With one, the item
      // is skipped and the caller learns which ids are still stored.
      if (!unread) throw;
      rt::LogWarning(fmt::format("{} stays stored until its class is there: {}", ctx.Path->AsSpan(), error.GetMessage()));
      unread->push_back(id);
    } catch (const DamagedSaveException&) {
      if (!DropDamagedItem(ctx)) throw;
    }
  }
  return records;
}

std::vector<rt::Box> Serializer::ReadItems(const rt::Type& declared, SerializeContext& ctx, bool isArray,
                                           std::vector<std::string>& unread) {
  // A list gives orders only where all its items can have one.
  bool isOrdered = isArray || SavedValue::Unwrap(declared).IsSubclassOf(ISaveWithOrder::StaticType());
  // In an ordered list an item cannot be skipped for want of its class, as the others keep their
  // indexes and a hole would stay.
  std::vector<ItemRecord> records = ReadRecords(declared, ctx, isOrdered ? nullptr : &unread);
  std::vector<rt::Box> items;
  for (ItemRecord& record : records) {
    int place = static_cast<int>(items.size());
    // Unordered items are appended as they are listed. Ordered ones go to their stored order, else
    // to the number in their id, else to the end. Orders 2 and 0 give three places, of which place
    // 1 stays empty.
    if (isOrdered) place = record.item.Is<ISaveWithOrder>() ? record.order : IndexOf(record.id).value_or(place);
    // With 3 records the highest place allowed is 65538, which is 3 + 65536 - 1. The check comes
    // before the resize, so a damaged order costs no memory.
    if (place < 0 || place >= std::ssize(records) + kMaxAbsentItems)
      throw DamagedSaveException(fmt::format("{}/{} cannot be item {}.", ctx.Path->AsSpan(), record.id, place));
    if (place >= std::ssize(items)) items.resize(place + 1);
    items[place] = std::move(record.item);
  }
  return items;
}

// This and the next two act on the record at the context's present path and differ in their
// failure hook. None of them touches the path, so the caller pushes the segment first.
void Serializer::DeleteRecord(SerializeContext& ctx) {
  Attempt(ctx, &Serializer::OnDeleteFailed, [&] { DoDelete(ctx); });
}

void Serializer::DeleteAll(SerializeContext& ctx) {
  Attempt(ctx, &Serializer::OnDeleteAllFailed, [&] { DoDeleteAll(ctx); });
}

void Serializer::WriteOrder(SerializeContext& ctx, int order) {
  Attempt(ctx, &Serializer::OnUpdateOrderFailed, [&] { DoUpdateOrder(ctx, order); });
}

// ---- Inside a running action

void Serializer::Save(const SavedValue& savable, SerializeContext& ctx, Segment type) {
  SaveObject(savable, ctx, RequireId(NodeOf(savable.value), "savable"), type);
}

// The parent is only checked, not used to find the place: the context must already stand at it. An
// empty path is refused because the property would otherwise be written as a root.
void Serializer::Save(Node parent, SerializeContext& ctx, std::string_view propName, const SavedValue& data,
                      Segment type) {
  Require(!parent.IsNull(), "data");
  Require(!propName.empty(), "propName");
  Require(!ctx.Path->IsEmpty(), "path is empty");
  SaveObject(data, ctx, propName, type);
}

void Serializer::SaveObject(const SavedValue& obj, SerializeContext& ctx, std::string_view propName, Segment type) {
  Require(!propName.empty(), "propName");
  // The scope takes the segment off again even when the save throws. From "root1", the property
  // "Entities" is saved at "root1.Entities", and from there an item "12" of the collection at
  // "root1.Entities/12".
  auto segment = ctx.Path->UsePush(propName, type);
  DoSaveObject(obj, ctx);
}

void Serializer::Delete(Node data, SerializeContext& ctx, Segment type) {
  DeleteObject(ctx, RequireId(data, "data"), type);
}

void Serializer::DeleteObject(SerializeContext& ctx, std::string_view propName, Segment type) {
  Require(!propName.empty(), "propName");
  auto segment = ctx.Path->UsePush(propName, type);
  DeleteRecord(ctx);
}

void Serializer::DeleteAll(Node savable, SerializeContext& ctx, Segment type) {
  DeleteAll(ctx, RequireId(savable, "savable"), type);
}

void Serializer::DeleteAll(SerializeContext& ctx, std::string_view propName, Segment type) {
  // An empty name needs no check of its own here, since Push refuses it.
  auto segment = ctx.Path->UsePush(propName, type);
  DeleteAll(ctx);
}

void Serializer::UpdateOrder(Node data, SerializeContext& ctx, int order) {
  // Orders exist only among the items of a collection, hence the '/' before the segment.
  auto segment = ctx.Path->UsePush(RequireId(data, "data"), Segment::Collection);
  WriteOrder(ctx, order);
}

bool Serializer::Has(Node data, SerializeContext& ctx) {
  auto segment = ctx.Path->UsePush(RequireId(data, "data"), Segment::Property);
  return Has(ctx);
}

bool Serializer::HasCollection(SerializeContext& ctx, std::string_view propName) {
  auto segment = ctx.Path->UsePush(propName, Segment::Property);
  return HasCollection(ctx);
}

// ---- What each action of its own checks and does

Serializer::Operation Serializer::Saving(const SavedValue& data) {
  // The path is worked out from the node itself, so a value that is no node is refused here. The
  // write holds its own copy of the data and can run after the caller's is gone.
  Node node = NodeOf(data.value);
  Require(!node.IsNull(), "data");
  return {.kind = "save", .node = node, .subject = node, .write = [this, data](auto& ctx) { DoSaveObject(data, ctx); }};
}

// Saves a value under a name below `parent`, so the value need not be a node. If it is empty, the
// record under that name is deleted.
Serializer::Operation Serializer::Saving(Node parent, std::string_view propName, const SavedValue& data, Segment type) {
  Require(!parent.IsNull(), "data");
  return {.kind = "save",
          .node = parent,
          .segment = std::string(propName),
          .type = type,
          .subject = data.value,
          .write = [this, data](auto& ctx) { DoSaveObject(data, ctx); }};
}

// Wraps the caller's action so that its error goes to `onFail`, or to the default hook, which
// throws. If `onFail` returns, the error ends there, but the context stays failed.
Serializer::Operation Serializer::Acting(Node parent, std::optional<rt::Box> hashCoder, Work action, OnFail onFail) {
  Require(!parent.IsNull(), "path is empty");
  auto guarded = [this, action, onFail](SerializeContext& ctx) {
    try {
      action(ctx);
    } catch (...) {
      ctx.Fail();
      onFail ? onFail(ctx, std::current_exception()) : DefaultOnActionFailed(ctx, std::current_exception());
    }
  };
  // With a `hashCoder`, the action itself stays out of the job's key, so different actions with
  // equal hash coders and paths have equal keys. Without one, RunAsync makes the action the
  // subject.
  return {.kind = "action",
          .node = parent,
          .subject = hashCoder ? *hashCoder : rt::Box(),
          .action = hashCoder ? nullptr : action,
          .write = std::move(guarded)};
}

Serializer::Operation Serializer::Deleting(Node data) {
  Require(!data.IsNull(), "data");
  return {.kind = "delete", .node = data, .write = [this](auto& ctx) { DeleteRecord(ctx); }};
}

Serializer::Operation Serializer::DeletingAll(Node savable) {
  Require(!savable.IsNull(), "savable");
  return {.kind = "delete all", .node = savable, .write = [this](auto& ctx) { DeleteAll(ctx); }};
}

// The node already bears its new id. The operation stands at the parent, and both segments are
// fixed now, not when the job runs: renaming "a" to "b" and then to "c" queues a move from "a" to
// "b" and one from "b" to "c". A root's old id is escaped, as a root's segment is.
Serializer::Operation Serializer::UpdatingId(Node data, std::string_view oldId) {
  RequireId(data, "data");
  Node parent = data->GetKmParent();
  const std::string oldSegment = parent ? std::string(oldId) : EscapeKmId(oldId);
  auto move = [this, oldSegment, newId = KmHelper::GetSegment(data), type = KmHelper::GetPathType(parent)](auto& ctx) {
    Attempt(ctx, &Serializer::OnUpdateIdFailed, [&] { DoUpdateId(ctx, oldSegment, newId, type); });
  };
  // Each rename builds on the one before.
  return {.kind = "", .node = parent, .write = move};
}

Serializer::Operation Serializer::UpdatingOrder(Node data, int order) {
  RequireId(data, "data");
  return {.kind = "order", .node = data, .write = [this, order](auto& ctx) { WriteOrder(ctx, order); }};
}

Serializer::Operation Serializer::Asking(Node data) {
  RequireId(data, "data");
  return {.kind = "has", .node = data, .read = [this](auto& ctx) { return rt::Box(Has(ctx)); }};
}

// Needs no node, as the id alone is the path of a root. The address of the type description tells
// reads of different types apart. The description is held by reference and must outlive the queued
// job.
Serializer::Operation Serializer::Reading(std::string_view kmid, const rt::Type& declared) {
  Require(!kmid.empty(), "kmid");
  return {.kind = "read",
          .node = nullptr,
          .segment = EscapeKmId(kmid),
          .subject = reinterpret_cast<uint64_t>(&declared),
          .read = [this, &declared](auto& ctx) { return Read(declared, ctx); }};
}

// ---- When and where it runs

IObjectPool<PathBuilder>::UsingScope Serializer::BuildPath(const Operation& operation) {
  // The path is taken from the tree as it is at the request, so later moves do not change where
  // the operation runs. The returned scope keeps the builder out of the pool until the operation
  // is done.
  auto path = PathBuilderPool->GetScope();
  KmHelper::GetSavePathAsSpan(operation.node, *path.GetValue());
  if (operation.segment) path.GetValue()->Push(*operation.segment, operation.type);
  return path;
}

void Serializer::ReturnContext(SerializeContext& ctx) {
  // A failure hook may have returned the context already, and Run does so again at the end; only
  // the first call counts.
  if (std::exchange(ctx._isReturned, true)) return;
  // The flag belongs to the synchronous action that set it; a queued one must not release it.
  if (ctx.UniqueLocked) _pathBuilderLocker = false;
  ctx.ReturnToPool();
  OnReturnContext(ctx);
}

rt::Box Serializer::Run(const Operation& operation, PathBuilder& path, bool withUniqueLock) {
  auto scope = ContextBuilderPool->GetScope();
  // A synchronous action started from within another on the same serializer fails here. The throw
  // comes before any step that releases the flag, so the outer action keeps it.
  if (withUniqueLock && _pathBuilderLocker.exchange(true))
    throw rt::InvalidOperationException("path builder is already in use!");
  SerializeContext& ctx = *scope.GetValue();
  ctx.Path = &path;
  ctx.UniqueLocked = withUniqueLock;
  // Only a failed write leaves its node and the ancestors dirty; a failed read has changed nothing
  // that needs saving.
  if (operation.write) ctx._changed = operation.node;

  rt::Box result;
  std::exception_ptr error;
  // Runs one stage and keeps the first error for the caller; a later one is only logged. Either
  // way the context is marked as failed.
  auto step = [&](auto call) {
    try {
      call();
    } catch (...) {
      ctx.Fail();
      if (error) return rt::LogException(std::current_exception());
      error = std::current_exception();
    }
  };
  step([&] {
    ctx.GetFromPool();
    OnGetContext(ctx, withUniqueLock);
    if (operation.write) return operation.write(ctx);
    result = operation.read(ctx);
  });
  ctx.Path = nullptr;
  // Runs after a failure too, or the flag would stay set and later synchronous actions would be
  // refused. An error in here still counts as a failure of the action, so Finish must come after
  // it to hold back the success callbacks.
  step([&] { ReturnContext(ctx); });
  ctx.Finish();
  if (error) std::rethrow_exception(error);
  return result;
}

rt::Box Serializer::RunSync(const Operation& operation) {
  // Keeps the serializer alive to the end, even if code that runs in between lets go of the last
  // other reference.
  rt::Ref self(this);
  rt::Ref<AsyncIO> queue = GetAsyncIO();
  queue->ForceRun();
  // The callers of earlier jobs go on only after a write: what they change is newer, and must be stored after it.
  if (!operation.write) queue->CompleteFinishedJobs();
  rt::Box result;
  // The error is held back so that the queue is attended to after a failed write as well.
  std::exception_ptr error;
  try {
    result = Run(operation, *BuildPath(operation).GetValue(), true);
  } catch (...) {
    error = std::current_exception();
  }
  if (operation.write) {
    queue->ForceRun();
    queue->CompleteFinishedJobs();
  }
  if (error) std::rethrow_exception(error);
  return result;
}

rt::Task<rt::Box> Serializer::RunAsync(const std::function<Operation()>& make, rt::CancelToken token) {
  try {
    // Called inside the try block, so that a refused argument shows up in the returned task and is
    // not thrown at the caller.
    Operation operation = make();
    auto path = BuildPath(operation);
    // The key is made of the serializer, the kind, the path and the subject. It and `writes` must
    // be taken before the operation is moved into the job's work.
    AsyncJob::Key key{this, operation.kind, path.GetValue()->ToString(), operation.subject,
                      operation.action.GetHashCode()};
    if (operation.action) key.subject = SameAction{operation.action};
    bool writes = !!operation.write;
    auto work = [self = rt::Ref(this), operation = std::move(operation), path = std::move(path)] {
      return self->Run(operation, *path.GetValue(), false);
    };
    auto job = rt::New<AsyncJob>(std::move(key), std::move(work), std::move(token));
    // A write reads its nodes when the job runs and not when it is queued, whereas a read builds
    // new ones.
    job->usesLiveState = writes;
    rt::Task<rt::Box> task = job->GetTask();
    GetAsyncIO()->QueueJob(std::move(job));
    return task;
  } catch (...) {
    return rt::Task<rt::Box>::FromError(std::current_exception());
  }
}

// The caller gets no exception in either case: an error of the queued form stays in its task, and
// one of the immediate form is put into a task that is let go likewise.
void Serializer::RunByPolicy(const std::function<Operation()>& make) {
  try {
    if (!RunsAtOnce()) return RunAsync(make, {}).Forget();
    RunSync(make());
  } catch (...) {
    rt::Task<>::FromError(std::current_exception()).Forget();
  }
}

// ---- The three forms of each

void Serializer::FreshSaveSync(const SavedValue& data) { RunSync(Saving(data)); }
rt::Task<> Serializer::FreshSaveAsync(const SavedValue& data, rt::CancelToken token) {
  // The lambda may hold its arguments by reference, since RunAsync calls it before returning. The
  // other forms below rely on this too.
  return RunAsync([&] { return Saving(data); }, token);
}
void Serializer::FreshSaveByPolicy(const SavedValue& data) {
  RunByPolicy([&] { return Saving(data); });
}

void Serializer::FreshSaveSync(Node parent, std::string_view propName, const SavedValue& data, Segment type) {
  RunSync(Saving(parent, propName, data, type));
}
rt::Task<> Serializer::FreshSaveAsync(Node parent, std::string_view propName, const SavedValue& data, Segment type) {
  return RunAsync([&] { return Saving(parent, propName, data, type); }, {});
}
void Serializer::FreshSaveByPolicy(Node parent, std::string_view propName, const SavedValue& data, Segment type) {
  RunByPolicy([&] { return Saving(parent, propName, data, type); });
}

void Serializer::FreshActionSync(Node parent, Work action, OnFail onFail) {
  RunSync(Acting(parent, std::nullopt, action, onFail));
}
rt::Task<> Serializer::FreshActionAsync(Node parent, Work action, OnFail onFail, rt::CancelToken token) {
  return RunAsync([&] { return Acting(parent, std::nullopt, action, onFail); }, token);
}
void Serializer::FreshActionByPolicy(Node parent, Work action, OnFail onFail) {
  RunByPolicy([&] { return Acting(parent, std::nullopt, action, onFail); });
}
// Even an empty box counts as a given `hashCoder`, and the action is then left out of the key.
rt::Task<> Serializer::FreshActionAsync(Node parent, rt::Box hashCoder, Work action, OnFail onFail,
                                        rt::CancelToken token) {
  return RunAsync([&] { return Acting(parent, hashCoder, action, onFail); }, token);
}
void Serializer::FreshActionByPolicy(Node parent, rt::Box hashCoder, Work action, OnFail onFail) {
  RunByPolicy([&] { return Acting(parent, hashCoder, action, onFail); });
}

void Serializer::FreshDeleteSync(Node data) { RunSync(Deleting(data)); }
rt::Task<> Serializer::FreshDeleteAsync(Node data, rt::CancelToken token) {
  return RunAsync([&] { return Deleting(data); }, token);
}
void Serializer::FreshDeleteByPolicy(Node data) {
  RunByPolicy([&] { return Deleting(data); });
}

void Serializer::FreshDeleteAllSync(Node savable) { RunSync(DeletingAll(savable)); }
rt::Task<> Serializer::FreshDeleteAllAsync(Node savable, rt::CancelToken token) {
  return RunAsync([&] { return DeletingAll(savable); }, token);
}
void Serializer::FreshDeleteAllByPolicy(Node savable) {
  RunByPolicy([&] { return DeletingAll(savable); });
}

void Serializer::FreshUpdateIdSync(Node data, std::string_view oldId) { RunSync(UpdatingId(data, oldId)); }
// `oldId` need only live until this returns, because the operation keeps its own text.
rt::Task<> Serializer::FreshUpdateIdAsync(Node data, std::string_view oldId, rt::CancelToken token) {
  return RunAsync([&] { return UpdatingId(data, oldId); }, token);
}
void Serializer::FreshUpdateIdByPolicy(Node data, std::string_view oldId) {
  RunByPolicy([&] { return UpdatingId(data, oldId); });
}

// Success does not clear the node's dirty flag, as only its order was stored; a failure sets it.
void Serializer::FreshUpdateOrderSync(Node data, int order) { RunSync(UpdatingOrder(data, order)); }
rt::Task<> Serializer::FreshUpdateOrderAsync(Node data, int order, rt::CancelToken token) {
  return RunAsync([&] { return UpdatingOrder(data, order); }, token);
}
void Serializer::FreshUpdateOrderByPolicy(Node data, int order) {
  RunByPolicy([&] { return UpdatingOrder(data, order); });
}

// An error is thrown on to the caller and never answered with false.
bool Serializer::FreshHas(Node data) { return Unbox<bool>(RunSync(Asking(data))); }
rt::Task<bool> Serializer::FreshHasAsync(Node data, rt::CancelToken token) {
  return Unboxed<bool>(RunAsync([&] { return Asking(data); }, token));
}

}  // namespace Keelmoor
