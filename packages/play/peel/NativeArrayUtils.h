#pragma once
#include "rendering/corvane/core/NativeArrayExtension.h"

// For games that keep meshes of their own in native arrays.
namespace App::Main {

struct NativeArrayUtils {
  template <class T>
  static void SafeDispose(rt::NativeArray<T>& array) {
    array.Dispose();
  }
};

namespace TinyModule::Peel::Internal {

namespace NativeArrayExtension {
using ::Corvane::NativeArrayExtension::Expand;
using ::Corvane::NativeArrayExtension::Release;

// Copies the first `count` of `datas` to `index`, and returns that count. A range that leaves either array is an
// IndexOutOfRangeException.
template <class T>
int CopyFrom(const rt::NativeArray<T>& array, const rt::NativeArray<T>& datas, int index, int count) {
  ::Corvane::NativeArrayExtension::Copy(datas, array, 0, index, count);
  return count;
}
}  // namespace NativeArrayExtension

struct PointerHelper {
  template <class T>
  static void SwapElement(T* ptr, int index0, int index1) {
    std::swap(ptr[index0], ptr[index1]);
  }
};

}  // namespace TinyModule::Peel::Internal
}  // namespace App::Main
