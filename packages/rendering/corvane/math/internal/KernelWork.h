/*
 * Prepares and records compute work. The helpers check counts, look up kernels, and make or
 * release buffers; KernelWork gathers parameters and dispatches in one command buffer. Callers
 * record them in the order the kernels must run, then call Submit, which hands the list to the
 * device.
 */
#pragma once
#include <bit>

#include "engine/core/Exception.h"
#include "engine/graphics/ComputeShader.h"
#include "engine/graphics/GraphicsDevice.h"

// What the sort and the trees on the graphics device have in common.
namespace Corvane::Math::internal {

constexpr int kGroupSize = 128;

// Rounds up: 128 threads need one group, 129 need two. Subtracting first avoids the overflow that
// adding could cause near the top of int.
inline int GroupsFor(int threads) { return (threads - 1) / kGroupSize + 1; }
// The sign test matters because the lowest int, read as unsigned, has a single bit too.
inline bool IsPowerOfTwo(int count) { return count > 0 && std::has_single_bit(unsigned(count)); }

inline void CheckElementCount(int count) {
  if (count < kGroupSize || !IsPowerOfTwo(count))
    throw rt::ArgumentException("the buffer count must be a power of 2 and greater than 128.");
}

inline int NeedKernel(const rt::Ref<rt::ComputeShader>& core, std::string_view name) {
  if (!core || !core->HasKernel(name))
    throw rt::ArgumentException("there is no suitable kernel available in the compute.");
  return core->FindKernel(name);
}

inline rt::Ref<rt::GraphicsBuffer> NewBuffer(int count, int stride) {
  return rt::New<rt::GraphicsBuffer>(rt::GraphicsBuffer::Target::Structured, count, stride);
}

// Takes pointers to the references so that the owner's own are cleared; a second call then finds
// nothing to release.
inline void ReleaseBuffers(std::initializer_list<rt::Ref<rt::GraphicsBuffer>*> buffers) {
  for (auto* buffer : buffers) {
    if (*buffer) (*buffer)->Release();
    *buffer = nullptr;
  }
}

// Collects dispatches of one shader. Each names all its buffers, so that several users can share the shader.
class KernelWork {
 public:
  using Bindings = std::initializer_list<std::pair<rt::PropertyId, rt::Ref<rt::GraphicsBuffer>>>;
  explicit KernelWork(rt::Ref<rt::ComputeShader> core) : _core(std::move(core)) {}

  void Set(rt::PropertyId id, int value) { _commands->SetComputeParam(_core, id, value); }
  void Dispatch(int kernel, int groups, Bindings buffers) {
    // Buffers are bound per kernel, so they must be recorded before its dispatch.
    for (auto& [id, buffer] : buffers) _commands->SetComputeParam(_core, kernel, id, buffer);
    _commands->DispatchCompute(_core, kernel, groups);
  }
  void Submit() { rt::GraphicsDevice::Get().Execute(*_commands); }

 private:
  rt::Ref<rt::ComputeShader> _core;
  rt::Ref<rt::CommandBuffer> _commands = rt::New<rt::CommandBuffer>();
};

}  // namespace Corvane::Math::internal
