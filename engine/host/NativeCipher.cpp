#include "engine/host/NativeCipher.h"

#include <dlfcn.h>

#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "engine/crypto/Cipher.h"
#include "engine/files/Path.h"

namespace rt {
namespace {

class LibraryCipher : public Object, public NativeCipher {
  RT_LOCAL_OBJECT(LibraryCipher, NativeCipher)
  explicit LibraryCipher(const std::string& path) {
    void* library = dlopen(path.c_str(), RTLD_NOW | RTLD_LOCAL);
    if (!library) throw FileLoadException(dlerror());
    auto find = [&]<class F>(const char* name, F*& function) {
      function = reinterpret_cast<F*>(dlsym(library, name));
      if (!function) throw FileLoadException(path + " has no function " + name);
    };
    find("encrypt", _encrypt);
    find("decrypt", _decrypt);
    find("free_output_buffer", _free);
  }

  Bytes Encrypt(ByteView plain) override { return Call(_encrypt, plain, "the data cannot be enciphered"); }
  Bytes Decrypt(ByteView cipher) override {
    return Call(_decrypt, cipher, "the data is damaged or belongs to another key");
  }

 private:
  using Function = int32_t(const uint8_t* input, size_t size, uint8_t** output, size_t* outputSize);

  Bytes Call(Function* function, ByteView input, const char* failure) const {
    uint8_t* output = nullptr;
    size_t size = 0;
    const int32_t status = function(input.empty() ? nullptr : input.data(), input.size(), &output, &size);
    const std::unique_ptr<void, void (*)(void*)> block(output, _free);
    if (status != 0) throw CryptographicException(failure);
    return Bytes(output, output + size);
  }

  Function *_encrypt, *_decrypt;
  void (*_free)(void*);
};

Ref<NativeCipher>& Current() {
  static Ref<NativeCipher> cipher;
  return cipher;
}

}  // namespace

Ref<NativeCipher> NativeCipher::Get() {
  if (!Current()) Current() = Open("libqarn.so");
  return Current();
}
void NativeCipher::Set(Ref<NativeCipher> cipher) { Current() = std::move(cipher); }

Ref<NativeCipher> NativeCipher::Open(const std::string& library) {
  Dl_info engine;
  dladdr(reinterpret_cast<void*>(&Current), &engine);
  return New<LibraryCipher>(Path::Combine(Path::GetDirectoryName(engine.dli_fname), library));
}

static const StateReset reset(Until::ProcessEnds, [] { Current() = nullptr; });

RT_CLASS(NativeCipher);

}  // namespace rt
