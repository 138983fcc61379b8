#include "engine/core/Log.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/MemoryStream.h"
#include "services/zqv/dl/streams/ChecksumVerifiers.h"
#include "services/zqv/dl/streams/MultiFileStream.h"
#include "services/zqv/dl/streams/NormalDownloadStream.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TempFolder.h"

namespace streams_test {
using namespace ZQV::Impl::DL;
using rt::New;
using rt::Ref;

std::span<const uint8_t> Bytes(std::string_view text) {
  return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

std::string Hex(const std::string& path) { return rt::ToHex(rt::File::ReadAllBytes(path)); }

TEST(Verifiers, GiveTheKnownChecksums) {
  struct Case {
    Ref<IChecksumVerifier> verifier;
    std::string text, expected;
  };
  for (const Case& c :
       std::vector<Case>{{New<ChecksumVerifierCRC32>(), "123456789", "376e6e7"},
                         {New<ChecksumVerifierCRC32>(), "abc", "9b73448c"},
                         {New<ChecksumVerifierCRC32>(), "", "ffffffff"},
                         {New<ChecksumVerifierMD5>(), "abc", "900150983cd24fb0d6963f7d28e17f72"},
                         {New<ChecksumVerifierSHA1>(), "abc", "a9993e364706816aba3e25717850c26c9cd0d89d"}}) {
    for (char letter : c.text) c.verifier->Write(Bytes({&letter, 1}));
    EXPECT_EQ(c.verifier->GetResult(), c.expected);
  }

  rt::LogCapture log;
  ChecksumVerifierFactory::Register("MD5", [] { return New<ChecksumVerifierMD5>(); });
  ChecksumVerifierFactory::Register("md5", [] { return New<ChecksumVerifierSHA1>(); });
  EXPECT_EQ(log.Lines(rt::LogType::Error).size(), 1u);
  EXPECT_EQ(ChecksumVerifierFactory::Create("mD5")->GetResult().size(), 32u);
  EXPECT_FALSE(ChecksumVerifierFactory::Create("md5 ") || ChecksumVerifierFactory::Create(""));
  ChecksumVerifierFactory::CleanUp();

  EXPECT_TRUE(MatchesChecksum("md5", "AB", "ab"));
  EXPECT_FALSE(MatchesChecksum("unknown", "ab", {}));
  EXPECT_TRUE(MatchesChecksum("", "ab", {}));
}

class MultiFileStreamTest : public testing::Test {
 protected:
  Ref<MultiFileStream> Open(int parts, int64_t size, const std::string& eTag = "v1") {
    return New<MultiFileStream>(path, MFSHeadData{parts, size, eTag}, true);
  }
  test::TempFolder folder;
  std::string path = folder / "file";
};

TEST_F(MultiFileStreamTest, WritesItsFilesByteForByte) {
  auto file = Open(3, 10);
  file->Write(2, Bytes("cdef"));  // the end of the first part and the start of the second
  file->Close();
  EXPECT_EQ(rt::File::ReadAllText(path + ".head"), "3\n10\nv1\n");
  EXPECT_EQ(Hex(path + ".0"),
            "5a444c"
            "0000000000000000"
            "0400000000000000"
            "02"
            "7631"
            "00006364");
  EXPECT_EQ(Hex(path + ".1"),
            "5a444c"
            "0400000000000000"
            "0400000000000000"
            "02"
            "7631"
            "6566");
  EXPECT_EQ(Hex(path + ".2"),
            "5a444c"
            "0800000000000000"
            "0200000000000000"
            "02"
            "7631");

  file = Open(7, 10);  // the parts that are there stay in use
  EXPECT_EQ(file->GetSectionCount(), 3);
  EXPECT_EQ(file->GetSectionPosition(1), 6);
  EXPECT_EQ(file->GetSectionPosition(1, true), 2);
  EXPECT_THROW(file->GetSectionPosition(3), rt::ArgumentOutOfRangeException);
  EXPECT_THROW(file->Write(9, Bytes("jk")), rt::IndexOutOfRangeException);
  file->Write(0, Bytes("abcd"));
  file->Write(6, Bytes("ghij"));
  uint8_t read[12];
  EXPECT_EQ(file->Read(1, read), 9u);
  EXPECT_EQ(std::string(read, read + 9), "bcdefghij");
  file->SetChecksumVerifier(New<ChecksumVerifierCRC32>());
  auto expected = New<ChecksumVerifierCRC32>();
  expected->Write(Bytes("abcdefghij"));
  EXPECT_EQ(file->Finish(), expected->GetResult());
  EXPECT_EQ(rt::File::ReadAllText(path), "abcdefghij");
  EXPECT_EQ(rt::Directory::GetFiles(folder.GetPath()).size(), 1u);
  EXPECT_THROW(file->Write(0, Bytes("a")), rt::IndexOutOfRangeException);
}

TEST_F(MultiFileStreamTest, SmallFilesGetFewerParts) {
  struct Case {
    int parts;
    int64_t size;
    int expected;
    int64_t last;
  };
  for (auto [parts, size, expected, last] : std::vector<Case>{{3, 1, 1, 1}, {4, 5, 3, 1}, {3, 1'000'000, 3, 333'332}}) {
    auto file = Open(parts, size, "v" + std::to_string(size));
    EXPECT_EQ(file->GetSectionCount(), expected);
    EXPECT_EQ(file->GetSectionHeadData(expected - 1).Length, last);
  }
}

TEST_F(MultiFileStreamTest, KeepsOnlyPartsOfTheSameFile) {
  auto fill = [&] {
    auto file = Open(3, 9);
    file->Write(0, Bytes("abcdefghi"));
    file->Close();
  };
  auto positions = [](const Ref<MultiFileStream>& file) {
    std::string text;
    for (int i = 0; i < file->GetSectionCount(); ++i) text += std::to_string(file->GetSectionPosition(i, true));
    return text;
  };
  fill();
  folder.Write("file.1", "ZD");
  EXPECT_EQ(positions(Open(3, 9)), "303");
  fill();
  rt::File::Copy(path + ".0", path + ".2", true);  // a whole header, of another place
  EXPECT_EQ(positions(Open(3, 9)), "330");

  fill();
  folder.Write("file.txt", "not ours");
  folder.Write("file.0.bak", "not ours");
  EXPECT_THROW(New<MultiFileStream>(path, MFSHeadData{3, 9, "v2"}, false), rt::FileLoadException);
  EXPECT_EQ(positions(Open(3, 9, "v2")), "000");
  EXPECT_TRUE(rt::File::Exists(folder / "file.txt") && rt::File::Exists(folder / "file.0.bak"));

  folder.Write("file.head", "3\nx\nv2\n");
  EXPECT_FALSE(MultiFileStream::Delete(path));
  EXPECT_THROW(New<MultiFileStream>(path, std::nullopt, false), rt::NotSupportedException);
  EXPECT_EQ(positions(Open(2, 9)), "00");
  EXPECT_TRUE(MultiFileStream::Delete(path));
  EXPECT_EQ(rt::Directory::GetFiles(folder.GetPath()).size(), 2u);
  EXPECT_THROW(New<MultiFileStream>(path, std::nullopt, false), rt::FileNotFoundException);
}

TEST_F(MultiFileStreamTest, ExportsWhatIsMissingAsZeros) {
  auto file = Open(2, 8);
  file->Write(0, Bytes("ab"));
  file->Write(4, Bytes("ef"));
  folder.Write("file", "old");
  EXPECT_THROW(file->ExportToDisk(false, false, 0), rt::IOException);
  EXPECT_EQ(rt::File::ReadAllText(path), "old");
  EXPECT_EQ(file->ExportToDisk(false, true, 3), std::nullopt);
  EXPECT_EQ(rt::File::ReadAllText(path), std::string("ab\0\0ef\0\0", 8));
  EXPECT_TRUE(rt::File::Exists(path + ".1"));
}

TEST(PartHeaders, RefuseWhatTheyCannotHold) {
  auto stream = New<rt::MemoryStream>();
  EXPECT_THROW(MFSPartHelper::WriteHeader(stream, {0, 1, std::string(256, 'x')}), rt::NotSupportedException);
  EXPECT_EQ(MFSPartHelper::WriteHeader(stream, {5, 7, std::nullopt}).HeadSize, 20);
  MFSPartData read = MFSPartHelper::ReadHeader(stream);
  EXPECT_TRUE(read.Start == 5 && read.Length == 7 && !read.ETag);
  EXPECT_THROW(MFSPartHelper::WriteHeader(stream, {}), rt::NotSupportedException);
}

TEST(NormalDownloadStreamTest, GoesOnOnlyWithTheSameVersion) {
  struct Case {
    const char* what;
    std::optional<std::string> head;
    std::string present;
    std::string kept;
  };
  for (const Case& c : std::vector<Case>{{"a part of it", "1\n6\nv1\n", "abc", "abc"},
                                         {"another version", "1\n6\nv0\n", "abc", ""},
                                         {"another size", "1\n7\nv1\n", "abc", ""},
                                         {"too long", "1\n6\nv1\n", "abcdefg", ""},
                                         {"an older file beside unfinished parts", "3\n6\nv1\n", "abc", ""},
                                         {"a damaged record", "1\n", "abc", ""},
                                         {"no record, complete", {}, "abcdef", "abcdef"},
                                         {"no record, incomplete", {}, "abc", ""}}) {
    test::TempFolder folder;
    std::string path = folder.Write("new/file", c.present);
    if (c.head) folder.Write("new/file.head", *c.head);
    auto stream = New<NormalDownloadStream>(path, "v1", 6);
    EXPECT_EQ(rt::File::ReadAllText(path), c.kept) << c.what;
    stream->SetChecksumVerifier(New<ChecksumVerifierMD5>());
    stream->Write(Bytes(std::string("abcdef").substr(c.kept.size())));
    EXPECT_THROW(stream->Seek(0, rt::SeekOrigin::Begin), rt::NotSupportedException);
    EXPECT_EQ(stream->Finish(), rt::ToHex(rt::Hash::Of(rt::HashKind::Md5, "abcdef"))) << c.what;
    EXPECT_EQ(rt::File::ReadAllText(path), "abcdef") << c.what;
    EXPECT_FALSE(rt::File::Exists(path + ".head"));
  }
}

}  // namespace streams_test
