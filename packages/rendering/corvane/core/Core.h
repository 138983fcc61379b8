#pragma once
#include "engine/core/EngineObject.h"
#include "engine/jobs/Jobs.h"
#include "engine/jobs/NativeArray.h"
#include "engine/tasks/Pools.h"

namespace rt {
class Material;
class Shader;
}  // namespace rt

namespace Corvane {
class EventCaster;
}

namespace Corvane::ApplicationInfo {
// Returns the device's number of processors as it was on the first call, at least 1.
int GetProcessorCount();
}  // namespace Corvane::ApplicationInfo

// The hub of the library. What has state here belongs to the main thread.
namespace Corvane::Core {

EventCaster& GetCaster();

// Numbers names 0, 1, 2... in the order of their first use, for the life of the process; no name gives -1. These are not
// the ids of shader properties.
int GetID(std::optional<std::string_view> name);

namespace Events {
// The message that a render pipeline was made or disposed.
int RENDER_PIPELINE_CHANGE();
}  // namespace Events

// Keeps the slot filled with a material of the shader, and returns what it holds. A material of another shader is
// destroyed, which takes until the end of the frame: a call after that makes the new one.
rt::Ref<rt::Material> Ensure(rt::Ref<rt::Material>& slot, const rt::Ref<rt::Shader>& shader, rt::HideFlags flags);
inline void Destroy(const rt::Ref<rt::EngineObject>& object) { rt::Destroy(object); }

// Returns the batch size that gives each worker and the scheduling thread about one batch.
int ComputeInnerloopBatchCount(int count);

// Schedules a parallel job with that batch size.
template <class J>
[[nodiscard]] rt::JobHandle ScheduleParallel(J job, int count, const rt::JobHandle& dependency = {}) {
  return rt::ScheduleParallel(std::move(job), count, ComputeInnerloopBatchCount(count), dependency);
}
template <class J>
void RunParallel(J job, int count) {
  Core::ScheduleParallel(std::move(job), count).Complete();
}

template <class T>
rt::NativeArray<T> NewArray(int length, rt::Allocator allocator, rt::NativeArrayOptions options) {
  return {length, allocator, options};
}

// Returns one member of a record in an interleaved buffer, without any check.
template <class T>
T& Reinterpret(void* pointer, int stride, int byteOffset, int index) {
  return *reinterpret_cast<T*>(static_cast<std::byte*>(pointer) + byteOffset + ptrdiff_t{stride} * index);
}

// Lends empty lists that keep their capacity; the list released last is lent first.
class List {
 public:
  template <class T>
  static std::vector<T> Get() {
    auto& idle = ListCaches<T>::m_Datas;
    if (idle.empty()) return {};
    std::vector<T> list = std::move(idle.back());
    idle.pop_back();
    return list;
  }
  template <class T>
  static void Release(std::vector<T>&& list) {
    list.clear();
    ListCaches<T>::m_Datas.push_back(std::move(list));
  }
  template <class T>
  static void Clear() {
    ListCaches<T>::m_Datas.clear();
  }

 private:
  template <class T>
  struct ListCaches {
    static inline std::vector<std::vector<T>> m_Datas;
  };
};

namespace Array {

// The array may be longer than asked for, and holds what its last user left in it.
template <class T>
std::vector<T> Get(int length) {
  rt::CheckRange(0, length, length);
  return rt::ArrayPool<T>::Rent(length);
}
template <class T>
void Release(std::vector<T>&& array) {
  rt::ArrayPool<T>::Return(std::move(array));
}
// Copies the source over the start of the destination, which keeps its length unless either of them is empty. One that
// is too short is filled, then an IndexOutOfRangeException is thrown.
template <class T>
void Assign(std::vector<T>& destination, const std::vector<T>& source) {
  if (source.empty() || destination.empty()) destination.resize(source.size());
  std::copy_n(source.begin(), std::min(source.size(), destination.size()), destination.begin());
  rt::CheckRange(0, source.size(), destination.size());
}

}  // namespace Array
}  // namespace Corvane::Core
