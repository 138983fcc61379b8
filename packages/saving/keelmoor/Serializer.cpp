#include "saving/keelmoor/Serializer.h"

namespace Keelmoor {
namespace {

[[noreturn]] void Fail(const std::string& where, SerializeContext& ctx, std::exception_ptr error) {
  throw KeelmoorSerializeException("serializatin failed on: " + where + ctx.Path->ToString(), error);
}

PathBuilder PathOf(const rt::Ref<ISavable>& node) {
  if (!node) throw rt::ArgumentNullException("path is empty");
  rt::Ref<ISavable> parent = node->GetKmParent();
  PathBuilder path = parent ? PathOf(parent) : PathBuilder();
  if (node->GetKmId().empty()) {
    if (!parent) throw rt::ArgumentException("KmId");
    throw rt::ArgumentNullException("The child object of " + path.ToString() + " has a empty KmId");
  }
  bool isItem = parent && parent->IsCollection();
  path.Push(node->GetKmId(), isItem ? PathBuilder::Type::Collection : PathBuilder::Type::Property);
  return path;
}

}  // namespace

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

void Serializer::DoSaveObject(const rt::Box& value, const rt::Type& declared, SerializeContext& ctx) {
  if (value.IsEmpty()) return DeleteRecord(ctx);
  try {
    Node node = rt::Cast<ISavable>(value.GetObject());
    if (node) node->BeforeSerialize(*this);
    DoSaveObjectImpl(value, declared, ctx);
    if (!node) return;
    node->AfterSerialize(*this, ctx);
    node->SetDirty(false, false);
  } catch (...) {
    OnSaveObjectFailed(ctx, std::current_exception());
  }
}

rt::Box Serializer::DoRead(const rt::Type& declared, SerializeContext& ctx, int& order) {
  rt::Box value = DoReadImpl(declared, ctx, order);
  if (Node node = rt::Cast<ISavable>(value.GetObject())) {
    node->SetKmId(ctx.Path->GetLastSegment());
    if (auto ordered = rt::Cast<ISaveWithOrder>(node)) ordered->SetKmOrder(order);
    node->AfterDeserialize(*this, ctx);
    node->SetDirty(false, false);
  }
  return value;
}

void Serializer::DeleteRecord(SerializeContext& ctx) {
  try {
    DoDelete(ctx);
  } catch (...) {
    OnDeleteFailed(ctx, std::current_exception());
  }
}

void Serializer::DeleteAll(SerializeContext& ctx) {
  try {
    DoDeleteAll(ctx);
  } catch (...) {
    OnDeleteAllFailed(ctx, std::current_exception());
  }
}

void Serializer::SaveObject(const rt::Box& value, const rt::Type& declared, SerializeContext& ctx,
                            std::string_view propName, PathBuilder::Type type) {
  if (propName.empty()) throw rt::ArgumentNullException("propName");
  auto segment = ctx.Path->UsePush(propName, type);
  DoSaveObject(value, declared, ctx);
}

rt::Box Serializer::ReadObject(const rt::Type& declared, SerializeContext& ctx, std::string_view propName,
                               PathBuilder::Type type) {
  auto segment = ctx.Path->UsePush(propName, type);
  int order = 0;
  return DoRead(declared, ctx, order);
}

void Serializer::DeleteObject(SerializeContext& ctx, std::string_view propName, PathBuilder::Type type) {
  if (propName.empty()) throw rt::ArgumentNullException("propName");
  auto segment = ctx.Path->UsePush(propName, type);
  DeleteRecord(ctx);
}

void Serializer::DeleteAll(SerializeContext& ctx, std::string_view propName, PathBuilder::Type type) {
  auto segment = ctx.Path->UsePush(propName, type);
  DeleteAll(ctx);
}

Serializer::Operation Serializer::Saving(Node data, const rt::Type& declared) {
  if (!data) throw rt::ArgumentNullException("data");
  return {"save", PathOf(data), data, [this, data, &declared](SerializeContext& ctx) {
            DoSaveObject(data, declared, ctx);
            return rt::Box();
          }};
}

Serializer::Operation Serializer::Reading(std::string_view kmid, const rt::Type& declared) {
  if (kmid.empty()) throw rt::ArgumentNullException("kmid");
  // Serializers may share a queue, and the ids of their roots.
  return {"read", PathBuilder().Push(kmid, PathBuilder::Type::Property), rt::Ref<rt::Object>(this),
          [this, &declared](SerializeContext& ctx) {
            int order = 0;
            return DoRead(declared, ctx, order);
          }};
}

Serializer::Operation Serializer::Acting(Node parent, Work action) {
  return {"", PathOf(parent), parent, [this, action](SerializeContext& ctx) {
            try {
              action(ctx);
            } catch (...) {
              DefaultOnActionFailed(ctx, std::current_exception());
            }
            return rt::Box();
          }};
}

Serializer::Operation Serializer::DeletingAll(Node savable) {
  if (!savable) throw rt::ArgumentNullException("savable");
  return {"delete all", PathOf(savable), savable, [this](SerializeContext& ctx) {
            DeleteAll(ctx);
            return rt::Box();
          }};
}

void Serializer::FreshSaveByPolicy(Node parent, std::string_view propName, rt::Box value, const rt::Type& declared,
                                   PathBuilder::Type type) {
  RunByPolicy([&]() -> Operation {
    if (!parent) throw rt::ArgumentNullException("data");
    return {"save", PathOf(parent).Push(propName, type), value, [this, value, &declared](SerializeContext& ctx) {
              DoSaveObject(value, declared, ctx);
              return rt::Box();
            }};
  });
}

rt::Box Serializer::Run(Operation operation, bool withUniqueLock) {
  std::unique_ptr<SerializeContext> ctx = CreateContext();
  ctx->Path = &operation.path;
  ctx->UniqueLocked = withUniqueLock;
  if (withUniqueLock && _pathBuilderLocker.exchange(true))
    throw rt::InvalidOperationException("path builder is already in use!");
  rt::Box result;
  std::exception_ptr error;
  try {
    OnGetContext(*ctx, withUniqueLock);
    result = operation.work(*ctx);
  } catch (...) {
    error = std::current_exception();
  }
  if (withUniqueLock) _pathBuilderLocker = false;
  ctx->Path = nullptr;
  OnReturnContext(*ctx);
  if (error) std::rethrow_exception(error);
  return result;
}

rt::Box Serializer::RunSync(Operation operation) {
  rt::Ref self(this);
  GetAsyncIO()->ForceComplete();
  return Run(std::move(operation), true);
}

rt::Task<rt::Box> Serializer::RunAsync(const std::function<Operation()>& make, rt::CancelToken token) {
  try {
    Operation operation = make();
    auto job = rt::New<AsyncJob>(
        AsyncJob::Key{operation.kind, operation.path.ToString(), operation.subject},
        [self = rt::Ref(this), operation] { return self->Run(operation, false); }, token);
    GetAsyncIO()->QueueJob(job);
    return job->GetTask();
  } catch (...) {
    return rt::Task<rt::Box>::FromError(std::current_exception());
  }
}

void Serializer::RunByPolicy(const std::function<Operation()>& make) {
  if (CheckUseAsync())
    rt::Guarded([&] { RunSync(make()); });
  else
    RunAsync(make, {}).Forget();
}

}  // namespace Keelmoor
