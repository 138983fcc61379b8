#include "engine/core/Object.h"

#include "engine/core/Exception.h"
#include "engine/core/Module.h"
#include "engine/core/Type.h"

namespace rt {
namespace detail {

constinit thread_local Counts* pendingCounts = nullptr;

// Each thread counts for itself: one counter for all would cost more than the rest of making an object.
struct LiveCounts {
  std::mutex lock;
  std::vector<std::atomic<int64_t>*> threads;

  std::atomic<int64_t>* AddThread() {
    std::lock_guard guard(lock);
    return threads.emplace_back(new std::atomic<int64_t>(0));
  }
};
static LiveCounts& Live() {
  static LiveCounts* counts = new LiveCounts;
  return *counts;
}
static void CountLive(int change) {
  [[gnu::tls_model("initial-exec")]] static constinit thread_local std::atomic<int64_t>* own = nullptr;
  if (!own) [[unlikely]]
    own = Live().AddThread();
  own->store(own->load(std::memory_order_relaxed) + change, std::memory_order_relaxed);
}

// The plain operator new is several times faster than the aligned one, and does for nearly all classes.
static constexpr bool IsPlain(size_t alignment) { return alignment <= __STDCPP_DEFAULT_NEW_ALIGNMENT__; }

void* Allocate(size_t size, size_t alignment, const Type& type, Counts** counts) {
  static_assert(sizeof(Counts) == 16);
  bool tracked = type.IsUnloadable();
  alignment = std::max(alignment, alignof(std::max_align_t));
  size_t header = sizeof(Counts) + (tracked ? sizeof(ModuleEntry) : 0);
  size_t offset = (header + alignment - 1) / alignment * alignment;
  size_t whole = offset + size;
  char* start = static_cast<char*>(IsPlain(alignment) ? ::operator new(whole)
                                                      : ::operator new(whole, std::align_val_t(alignment)));
  if (tracked) ::new (start) ModuleEntry;
  *counts = ::new (start + offset - sizeof(Counts)) Counts;
  (*counts)->offset = static_cast<uint32_t>(offset);
  (*counts)->alignment = static_cast<uint16_t>(alignment);
  (*counts)->tracked = tracked;
  return start + offset;
}

static void* StartOf(Counts* counts) { return reinterpret_cast<char*>(counts + 1) - counts->offset; }

static void Free(Counts* counts) {
  if (IsPlain(counts->alignment)) ::operator delete(StartOf(counts));
  else ::operator delete(StartOf(counts), std::align_val_t(counts->alignment));
}

void AbortAllocation(Counts* counts) {
  // A constructor that threw may have handed out weak references to itself.
  counts->strong = 0;
  ReleaseWeak(counts);
}

void ReleaseStrong(Object* object) {
  Counts* counts = object->_counts;
  // Where nobody else can see the object, counting needs no care. The weak count is read first: whoever has just given
  // up a WeakRef may have made a Ref of it before. What is tracked can be seen through its module.
  if (counts->weak.load(std::memory_order_acquire) == 1 && counts->strong.load(std::memory_order_acquire) == 1 &&
      !counts->tracked && !counts->dying) {
    counts->strong.store(0, std::memory_order_relaxed);
  } else if (counts->strong.fetch_sub(1, std::memory_order_acq_rel) != 1 || counts->dying) {
    return;
  }
  // Seen by everybody who finds the counts raised again by a Ref in the destructor.
  counts->dying.store(true, std::memory_order_relaxed);
  std::atomic_thread_fence(std::memory_order_release);
  if (counts->tracked) object->GetType().GetModule().Remove(*static_cast<ModuleEntry*>(StartOf(counts)));
  object->~Object();
  ReleaseWeak(counts);
}

void ReleaseWeak(Counts* counts) {
  if (counts->weak.load(std::memory_order_acquire) == 1 || counts->weak.fetch_sub(1, std::memory_order_acq_rel) == 1) {
    Free(counts);
  }
}

bool TryAddStrong(Counts* counts) {
  uint32_t count = counts->strong.load(std::memory_order_relaxed);
  do {
    if (count == 0) return false;
  } while (!counts->strong.compare_exchange_weak(count, count + 1, std::memory_order_acquire));
  // Asked afterwards: a Ref in the destructor can bring the count back to what it was while the object lived.
  if (!counts->dying) return true;
  counts->strong.fetch_sub(1, std::memory_order_relaxed);
  return false;
}

void Track(Counts* counts, Object* object, const Type& type) {
  auto* entry = static_cast<ModuleEntry*>(StartOf(counts));
  entry->object = object;
  type.GetModule().Add(*entry);
}

void ThrowNullReference() { throw NullReferenceException(); }

}  // namespace detail

Object::Object() : _counts(std::exchange(detail::pendingCounts, nullptr)) {
  if (!_counts) throw InvalidOperationException("objects are made by New<T>()");
  detail::CountLive(1);
}

Object::~Object() { detail::CountLive(-1); }

std::string Object::ToString() const { return std::string(GetType().GetFullName()); }

int64_t Object::GetLiveCount() {
  std::lock_guard guard(detail::Live().lock);
  int64_t count = 0;
  for (auto* thread : detail::Live().threads) count += thread->load(std::memory_order_relaxed);
  return count;
}

}  // namespace rt
