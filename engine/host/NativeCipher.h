#pragma once
#include "engine/core/Type.h"
#include "engine/crypto/Bytes.h"

namespace rt {

// The app's cipher for scripts and stored values, whose key nobody else knows.
//
//   rt::Bytes script = rt::NativeCipher::Get()->Decrypt(entry);
class NativeCipher : public Interface {
 public:
  RT_INTERFACE(NativeCipher)
  // CryptographicException for what cannot be enciphered, is damaged or belongs to another key.
  virtual Bytes Encrypt(ByteView plain) = 0;
  virtual Bytes Decrypt(ByteView cipher) = 0;

  // That of "libqarn.so", unless another was set. Main thread only.
  static Ref<NativeCipher> Get();
  static void Set(Ref<NativeCipher> cipher);
  // That of a library beside the engine's own, with the functions `encrypt`, `decrypt` and `free_output_buffer`. It
  // stays loaded. FileLoadException when it is not there or lacks one of them.
  static Ref<NativeCipher> Open(const std::string& library);
};

}  // namespace rt
