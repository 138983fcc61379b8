/*
 * Hands out the one formatter that each type has, making it on the first request. Get, GetForClass
 * and FindUnion all go through Find, which looks in a small per-thread table and then, under the
 * registry's lock, on the shelf of the platform or of the type's module. Two locks share the work:
 * `lock` guards the tables for the moment of a lookup, while `changes` is held shared for as long
 * as a Use lives. ForgetModules and ResetUnions take `changes` alone, and so destroy or alter
 * formatters only while no Use exists.
 */
#include "saving/stowbin-hybrid/internal/FormatterRegistry.h"

#include <mutex>
#include <shared_mutex>
#include <unordered_map>

#include "engine/core/Module.h"
#include "saving/stowbin-hybrid/internal/UnionFormatter.h"

namespace Stowbin::Internal {
namespace {

// It fails on a value and not when it is made, so a record with such a member can still be laid
// out. Its fixedSize stays 0, which keeps a struct that contains the type from counting as raw.
class NoForm final : public Formatter {
 public:
  explicit NoForm(const rt::Type& type) : _type(type) {}
  void Write(Writer&, const void*) const override { FailWithoutForm(_type); }
  void Read(Reader&, void*) const override { FailWithoutForm(_type); }
  void Clear(void*) const override {}

 private:
  const rt::Type& _type;
};

class NoClassForm final : public ClassFormatter {
 public:
  explicit NoClassForm(const rt::Type& type) : _type(type) {}
  void WriteObject(Writer&, rt::Object*) const override { FailWithoutForm(_type); }
  rt::Ref<rt::Object> ReadObject(Reader&, rt::Object*) const override { FailWithoutForm(_type); }

 private:
  const rt::Type& _type;
};

std::unique_ptr<Formatter> MakeForVariable(const rt::Type& type) {
  // The order matters: a struct of only fixed-size fields is taken by the raw maker, even if it
  // carries a record's mark.
  for (auto make : {MakeRawFormatter, MakeValueRecordFormatter, MakeCollectionFormatter, MakeReferenceFormatter,
                    MakeBoxFormatter}) {
    if (auto formatter = make(type)) return formatter;
  }
  return std::make_unique<NoForm>(type);
}

std::unique_ptr<ClassFormatter> MakeForRecord(const rt::Type& type) {
  if (auto formatter = MakeRecordFormatter(type)) return formatter;
  return std::make_unique<NoClassForm>(type);
}

// The null for a type that is no union is stored in the table like a formatter, so the marks are
// looked up once.
std::unique_ptr<UnionFormatter> MakeForUnion(const rt::Type& type) {
  bool isUnion = HasOwnMark(type, Hybrid::UnloadableUnionAttribute) || HasOwnMark(type, ClosedUnion);
  return isUnion ? std::make_unique<UnionFormatter>(type) : nullptr;
}

template <class F>
using Table = std::unordered_map<const rt::Type*, std::unique_ptr<F>>;

// The formatters of one module's types. Holding the module keeps its address from standing for a later one, whose types
// may well lie where these did.
struct Shelf {
  // Declared first, so it is released last, after the formatters that refer to the module's types.
  rt::Ref<rt::Module> module;
  Table<Formatter> variables;
  Table<ClassFormatter> records;
  Table<UnionFormatter> unions;
};

struct Registry {
  std::shared_mutex changes;
  // Recursive, because making a formatter may ask for those of its fields or members while the
  // lock is held.
  std::recursive_mutex lock;
  Shelf platform;
  std::unordered_map<const rt::Module*, Shelf> modules;
};

Registry& Instance() {
  static Registry* registry = new Registry;  // a save may still be running when the process ends
  return *registry;
}

// How many Uses this thread has; only the first and the last touch the shared lock.
constinit thread_local int uses = 0;

template <class F>
F* FindOnShelf(const rt::Type& type, Table<F> Shelf::*table, std::unique_ptr<F> (*make)(const rt::Type&)) {
  Registry& registry = Instance();
  std::lock_guard guard(registry.lock);
  Shelf& shelf = type.IsUnloadable() ? registry.modules[&type.GetModule()] : registry.platform;
  if (type.IsUnloadable()) shelf.module = &type.GetModule();
  auto found = (shelf.*table).find(&type);
  // If `make` throws, nothing is stored and the next request tries again. It may also add other
  // entries on its way, so no iterator from before it is used after it.
  if (found == (shelf.*table).end()) found = (shelf.*table).emplace(&type, make(type)).first;
  return found->second.get();
}

// Each thread remembers some of the platform's formatters, and gets them again without a lock.
template <class F>
F* Find(const rt::Type& type, Table<F> Shelf::*table, std::unique_ptr<F> (*make)(const rt::Type&)) {
  // Formatters of unloadable types are not remembered, since ForgetModules could not clear the
  // tables of other threads.
  if (type.IsUnloadable()) return FindOnShelf(type, table, make);
  struct Recent {
    const rt::Type* type;
    F* formatter;
  };
  static constinit thread_local Recent recents[64] = {};
  Recent& recent = recents[reinterpret_cast<uintptr_t>(&type) / sizeof(rt::Type) % std::size(recents)];
  // The type is compared and not the formatter, as null is a valid answer for a union. Types whose
  // addresses fall on the same of the 64 places displace each other, which costs only another
  // lookup.
  if (recent.type != &type) recent = {&type, FindOnShelf(type, table, make)};
  return recent.formatter;
}

}  // namespace

void FailWithoutForm(const rt::Type& type) { Fail(fmt::format("{} has no binary form", type.GetFullName())); }

void FormatterRegistry::Use::Begin() {
  // A second lock_shared on the same thread is not allowed for a shared_mutex, and could wait
  // forever behind a waiting Change.
  if (uses++ == 0) Instance().changes.lock_shared();
}

void FormatterRegistry::Use::End() {
  if (--uses == 0) Instance().changes.unlock_shared();
}

FormatterRegistry::Change::Change() {
  // Waiting here would never end, as the thread would wait for its own Use.
  if (uses > 0) throw rt::InvalidOperationException("unions cannot change from inside a read or a write");
  Instance().changes.lock();
}

FormatterRegistry::Change::~Change() { Instance().changes.unlock(); }

const Formatter& FormatterRegistry::Get(const rt::Type& type) {
  return *Find(type, &Shelf::variables, MakeForVariable);
}

const ClassFormatter& FormatterRegistry::GetForClass(const rt::Type& type) {
  const UnionFormatter* formatter = FindUnion(type);
  return formatter ? *formatter : GetForRecord(type);
}

const ClassFormatter& FormatterRegistry::GetForRecord(const rt::Type& type) {
  return *Find(type, &Shelf::records, MakeForRecord);
}

UnionFormatter* FormatterRegistry::FindUnion(const rt::Type& type) { return Find(type, &Shelf::unions, MakeForUnion); }

void FormatterRegistry::ForgetModules(const rt::Module* module) {
  // Taken before `lock`: the other way round, a thread with a Use could need `lock` to finish
  // while this one held it and waited for that Use.
  Change change;
  std::lock_guard guard(Instance().lock);
  std::erase_if(Instance().modules, [&](const auto& entry) { return !module || entry.first == module; });
  auto forget = [&](Shelf& shelf) {
    for (auto& [type, formatter] : shelf.unions) {
      if (formatter) formatter->RemoveMembersOf(module);
    }
  };
  forget(Instance().platform);
  for (auto& [other, shelf] : Instance().modules) forget(shelf);
}

void FormatterRegistry::ResetUnions() {
  // This takes and releases a Change of its own, so it has to come before the one below; `changes`
  // cannot be locked twice.
  ForgetModules(nullptr);
  Change change;
  std::lock_guard guard(Instance().lock);
  for (auto& [type, formatter] : Instance().platform.unions) {
    if (formatter) formatter->Reset();
  }
}

}  // namespace Stowbin::Internal
