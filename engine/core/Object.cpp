#include "engine/core/Object.h"

#include "engine/core/Exception.h"
#include "engine/core/Module.h"
#include "engine/core/Type.h"

namespace rt {
namespace detail {

constinit thread_local Counts* pendingCounts = nullptr;
static std::atomic<int64_t> liveCount{0};

void* Allocate(size_t size, size_t alignment, const Type& type, Counts** counts) {
  static_assert(sizeof(Counts) == 16);
  bool tracked = type.IsUnloadable();
  alignment = std::max(alignment, alignof(std::max_align_t));
  size_t header = sizeof(Counts) + (tracked ? sizeof(ModuleEntry) : 0);
  size_t offset = (header + alignment - 1) / alignment * alignment;
  char* start = static_cast<char*>(::operator new(offset + size, std::align_val_t(alignment)));
  if (tracked) ::new (start) ModuleEntry;
  *counts = ::new (start + offset - sizeof(Counts)) Counts;
  (*counts)->offset = static_cast<uint32_t>(offset);
  (*counts)->alignment = static_cast<uint16_t>(alignment);
  (*counts)->tracked = tracked;
  return start + offset;
}

static void* StartOf(Counts* counts) { return reinterpret_cast<char*>(counts + 1) - counts->offset; }

static void Free(Counts* counts) { ::operator delete(StartOf(counts), std::align_val_t(counts->alignment)); }

void AbortAllocation(Counts* counts) {
  // A constructor that threw may have handed out weak references to itself.
  counts->strong = 0;
  ReleaseWeak(counts);
}

void ReleaseStrong(Object* object) {
  Counts* counts = object->_counts;
  if (counts->strong.fetch_sub(1, std::memory_order_acq_rel) != 1 || counts->dying) return;
  counts->dying = true;
  if (counts->tracked) object->GetType().GetModule().Remove(*static_cast<ModuleEntry*>(StartOf(counts)));
  object->~Object();
  ReleaseWeak(counts);
}

void ReleaseWeak(Counts* counts) {
  if (counts->weak.fetch_sub(1, std::memory_order_acq_rel) == 1) Free(counts);
}

bool TryAddStrong(Counts* counts) {
  uint32_t count = counts->strong.load(std::memory_order_relaxed);
  while (count != 0 && !counts->dying) {
    if (counts->strong.compare_exchange_weak(count, count + 1, std::memory_order_acquire)) return true;
  }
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
  detail::liveCount.fetch_add(1, std::memory_order_relaxed);
}

Object::~Object() { detail::liveCount.fetch_sub(1, std::memory_order_relaxed); }

std::string Object::ToString() const { return std::string(GetType().GetFullName()); }

int64_t Object::GetLiveCount() { return detail::liveCount.load(std::memory_order_relaxed); }

}  // namespace rt
