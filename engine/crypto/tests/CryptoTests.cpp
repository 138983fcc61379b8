#include "engine/crypto/Cipher.h"
#include "engine/crypto/Hash.h"

namespace crypto_test {
using namespace rt;

TEST(Hash, GivesThePublishedDigests) {
  const std::string abc = "abc";
  EXPECT_EQ(ToHex(Hash::Of(HashKind::Md5, abc)), "900150983cd24fb0d6963f7d28e17f72");
  EXPECT_EQ(ToHex(Hash::Of(HashKind::Sha1, abc)), "a9993e364706816aba3e25717850c26c9cd0d89d");
  EXPECT_EQ(ToHex(Hash::Of(HashKind::Sha256, abc), true),
            "BA7816BF8F01CFEA414140DE5DAE2223B00361A396177A9CB410FF61F20015AD");
  EXPECT_EQ(Crc32("123456789"), 0xCBF43926u);
  EXPECT_EQ(Crc32Mpeg2("123456789"), 0x0376E6E7u);
  EXPECT_EQ(Crc32Mpeg2(abc), 0x9b73448cu);
}

TEST(Hash, TakesItsBytesInPieces) {
  std::string text(1000, 'x');
  for (size_t i = 0; i < text.size(); ++i) text[i] = static_cast<char>(i * 7);
  Hash hash(HashKind::Sha1);
  uint32_t crc = 0, mpeg = 0xFFFFFFFF;
  for (size_t from = 0, size = 1; from < text.size(); from += size, size = size * 2 + 1) {
    std::string piece = text.substr(from, size);
    hash.Add(piece);
    crc = Crc32(piece, crc);
    mpeg = Crc32Mpeg2(piece, mpeg);
  }
  EXPECT_EQ(hash.Finish(), Hash::Of(HashKind::Sha1, text));
  EXPECT_EQ(hash.Finish(), Hash::Of(HashKind::Sha1, ""));
  EXPECT_EQ(crc, Crc32(text));
  EXPECT_EQ(mpeg, Crc32Mpeg2(text));
}

TEST(Cipher, AgreesWithThePublishedExample) {
  Bytes key = FromHex("603deb1015ca71be2b73aef0857d77811f352c073b6108d72d9810a30914dff4");
  Bytes vector = FromHex("000102030405060708090a0b0c0d0e0f");
  Bytes plain = FromHex("6bc1bee22e409f96e93d7e117393172a");
  Bytes secret = EncryptAes(plain, key, vector);
  ASSERT_EQ(secret.size(), 32);
  EXPECT_EQ(ToHex(ByteView(secret.data(), 16)), "f58c4c04d6e5f1ba779eabfb5f7bfbd6");
  EXPECT_EQ(DecryptAes(secret, key, vector), plain);
  EXPECT_EQ(DecryptAes(EncryptAes("", key, vector), key, vector), Bytes());

  secret.pop_back();
  EXPECT_THROW(DecryptAes(secret, key, vector), CryptographicException);
  EXPECT_THROW(DecryptAes("", key, vector), CryptographicException);
  EXPECT_THROW(EncryptAes(plain, "short", vector), CryptographicException);
  EXPECT_THROW(EncryptAes(plain, key, key), CryptographicException);
  EXPECT_EQ(ToHex(DeriveKey("password", "salt", 2, 20)),
            "ea6c014dc72d6f8ccd1ed92ace1d41f0d8de8957");
  EXPECT_NE(RandomBytes(16), RandomBytes(16));
}

TEST(Bytes, SurviveAsText) {
  const std::pair<const char*, const char*> cases[] = {
      {"", ""}, {"f", "Zg=="}, {"fo", "Zm8="}, {"foo", "Zm9v"}, {"\xFF\xEF\xBE", "/+++"}};
  for (auto [bytes, text] : cases) {
    EXPECT_EQ(ToBase64(bytes), text);
    EXPECT_EQ(ToBase64(FromBase64(text)), text);
  }
  EXPECT_EQ(ToHex(FromBase64(" Z m9\r\nv ")), "666f6f");
  for (const char* bad : {"Z", "Zm9", "Z===", "====", "Zg=a", "Zg==Zg==", "Zm9-"})
    EXPECT_THROW(FromBase64(bad), FormatException) << bad;
  EXPECT_EQ(FromHex("0aFF"), (Bytes{10, 255}));
  EXPECT_THROW(FromHex("abc"), FormatException);
  EXPECT_THROW(FromHex("0g"), FormatException);
}

}  // namespace crypto_test
