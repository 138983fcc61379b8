// libqarn.so: AES-256-GCM under a key that only the library has. A cipher text is a nonce, the enciphered bytes and a
// tag. Both functions return 0 for success, and always set their output, to none after a failure.
#include <openssl/evp.h>
#include <openssl/rand.h>

#include <climits>
#include <cstdint>
#include <cstdlib>
#include <memory>

namespace {

constexpr uint8_t kKey[32] = {
#include "Key.inc"
};
constexpr size_t kNonce = 12, kTag = 16;
constexpr size_t kLargest = INT_MAX - kNonce - kTag;

// Enciphering writes the tag, deciphering checks it.
bool Run(bool enciphers, const uint8_t* nonce, const uint8_t* from, size_t size, uint8_t* to, uint8_t* tag) {
  std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)> owner(EVP_CIPHER_CTX_new(), &EVP_CIPHER_CTX_free);
  EVP_CIPHER_CTX* context = owner.get();
  int written = 0;
  if (!context || !EVP_CipherInit_ex2(context, EVP_aes_256_gcm(), kKey, nonce, enciphers, nullptr)) return false;
  if (size > 0 && !EVP_CipherUpdate(context, to, &written, from, int(size))) return false;
  if (!enciphers && !EVP_CIPHER_CTX_ctrl(context, EVP_CTRL_GCM_SET_TAG, kTag, tag)) return false;
  if (!EVP_CipherFinal_ex(context, to + written, &written)) return false;
  return !enciphers || EVP_CIPHER_CTX_ctrl(context, EVP_CTRL_GCM_GET_TAG, kTag, tag);
}

// Hands out a block of that size if `fill` succeeds on it.
template <class Fill>
int32_t Answer(bool isPossible, size_t size, uint8_t** output, size_t* outputSize, Fill fill) {
  *output = nullptr;
  *outputSize = 0;
  // Empty data gets a block too.
  auto* block = isPossible ? static_cast<uint8_t*>(std::malloc(size + 1)) : nullptr;
  if (!block || !fill(block)) {
    std::free(block);
    return 1;
  }
  *output = block;
  *outputSize = size;
  return 0;
}

}  // namespace

extern "C" int32_t encrypt(const uint8_t* input, size_t size, uint8_t** output, size_t* outputSize) {
  return Answer(size <= kLargest, kNonce + size + kTag, output, outputSize, [&](uint8_t* block) {
    return RAND_bytes(block, kNonce) == 1 && Run(true, block, input, size, block + kNonce, block + kNonce + size);
  });
}

extern "C" int32_t decrypt(const uint8_t* input, size_t size, uint8_t** output, size_t* outputSize) {
  const size_t plain = size - kNonce - kTag;
  return Answer(size >= kNonce + kTag && plain <= kLargest, plain, output, outputSize, [&](uint8_t* block) {
    return Run(false, input, input + kNonce, plain, block, const_cast<uint8_t*>(input) + kNonce + plain);
  });
}

extern "C" void free_output_buffer(void* block) { std::free(block); }
