#include "engine/crypto/Cipher.h"
#include "engine/host/NativeCipher.h"

namespace rt {
namespace {

TEST(NativeCipher, GivesBackWhatItHid) {
  const Ref<NativeCipher> cipher = NativeCipher::Get();
  for (size_t size : {0, 1, 16, 100'003}) {
    const Bytes plain = RandomBytes(size), hidden = cipher->Encrypt(plain);
    EXPECT_EQ(NativeCipher::Open("libqarn.so")->Decrypt(hidden), plain) << size;
    EXPECT_NE(cipher->Encrypt(plain), hidden) << size;
    if (size >= 16) EXPECT_TRUE(std::ranges::search(hidden, plain).empty()) << size;
  }
}

TEST(NativeCipher, RefusesWhatIsChangedOrCutAnywhere) {
  const Ref<NativeCipher> cipher = NativeCipher::Get();
  const Bytes hidden = cipher->Encrypt("print('hello')");
  for (size_t i = 0; i < hidden.size(); ++i) {
    Bytes changed = hidden;
    changed[i] ^= 1;
    EXPECT_THROW(cipher->Decrypt(changed), CryptographicException) << i;
    EXPECT_THROW(cipher->Decrypt({hidden.data(), i}), CryptographicException) << i;
  }
}

TEST(NativeCipher, NamesTheLibraryThatIsMissingOrIsAnother) {
  for (std::string library : {"libnone.so", "libkestrum-engine.so"}) {
    try {
      NativeCipher::Open(library);
      ADD_FAILURE() << library;
    } catch (const FileLoadException& error) {
      EXPECT_NE(error.GetMessage().find(library), std::string::npos) << error.GetMessage();
    }
  }
}

TEST(NativeCipher, CanBeReplacedForAWhile) {
  struct Broken : Object, NativeCipher {
    RT_LOCAL_OBJECT(Broken, NativeCipher)
    Bytes Encrypt(ByteView) override { throw CryptographicException("broken"); }
    Bytes Decrypt(ByteView) override { throw CryptographicException("broken"); }
  };
  const Bytes hidden = NativeCipher::Get()->Encrypt("a");
  NativeCipher::Set(New<Broken>());
  EXPECT_THROW(NativeCipher::Get()->Decrypt(hidden), CryptographicException);
  NativeCipher::Set(nullptr);
  EXPECT_EQ(NativeCipher::Get()->Decrypt(hidden), Bytes{'a'});
}

}  // namespace
}  // namespace rt
