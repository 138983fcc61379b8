#include "engine/core/Object.h"

#include "engine/core/Exception.h"
#include "engine/core/Module.h"
#include "engine/core/Type.h"

namespace rt {
namespace detail {

thread_local Counts* pendingCounts = nullptr;
static std::atomic<int64_t> liveCount{0};

void* Allocate(size_t size, size_t alignment, Counts** counts) {
  static_assert(sizeof(Counts) == 16);
  size_t offset = std::max(sizeof(Counts), alignment);
  alignment = std::max(alignment, alignof(std::max_align_t));
  char* start = static_cast<char*>(::operator new(offset + size, std::align_val_t(alignment)));
  *counts = ::new (start + offset - sizeof(Counts)) Counts;
  (*counts)->offset = static_cast<uint32_t>(offset);
  return start + offset;
}

static void Free(Counts* counts) {
  char* object = reinterpret_cast<char*>(counts + 1);
  // Larger alignments are powers of two and equal the offset then.
  size_t alignment = std::max<size_t>(counts->offset, alignof(std::max_align_t));
  ::operator delete(object - counts->offset, std::align_val_t(alignment));
}

void AbortAllocation(Counts* counts) {
  // A constructor that threw may have handed out weak references to itself.
  counts->strong = 0;
  ReleaseWeak(counts);
}

void ReleaseStrong(Object* object) {
  Counts* counts = object->_counts;
  if (counts->strong.fetch_sub(1, std::memory_order_acq_rel) != 1 || counts->dying) return;
  counts->dying = true;
  if (counts->tracked) Module::Untrack(object);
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

void Track(Object* object, const Type& type) {
  Module& module = type.GetModule();
  if (!module.IsUnloadable()) return;
  object->_counts->tracked = true;
  module.Track(object);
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
