/*
 * Turns the bytes of a sealed ELF library into a ModuleImage, or throws InvalidDataException with
 * the reason. The seal at the end is checked first, then the header and the segments, and only
 * then are the initializers and the two metadata sections looked up. Reads go through Part, which
 * refuses a range outside the given bytes. Later steps rely on earlier ones, so their order
 * matters.
 */
#include "engine/modules/ModuleImage.h"

#include <elf.h>
#include <zlib.h>

#include <cstring>
#include <optional>

#include "engine/core/Exception.h"

namespace rt {
namespace {

#if defined(__x86_64__)
// Follows the processor this code is built for, so a library for another one is refused.
constexpr int kMachine = EM_X86_64;
#elif defined(__aarch64__)
constexpr int kMachine = EM_AARCH64;
#endif

[[noreturn]] void Refuse(const std::string& reason) { throw InvalidDataException(reason); }
void Check(bool holds, const char* reason) {
  if (!holds) Refuse(reason);
}

std::span<const uint8_t> Part(std::span<const uint8_t> bytes, uint64_t offset, uint64_t size, const char* what) {
  // The offset is tested first, so the subtraction cannot wrap; offset + size could overflow with
  // huge values and pass.
  if (offset > bytes.size() || size > bytes.size() - offset) Refuse(std::string(what) + " lies outside of it");
  return bytes.subspan(offset, size);
}

template <class T>
T Read(std::span<const uint8_t> bytes, uint64_t offset, const char* what) {
  T value;
  // Copied instead of cast, since the offset need not be aligned for T.
  std::memcpy(&value, Part(bytes, offset, sizeof value, what).data(), sizeof value);
  return value;
}

// The library ends with the checksum and the length of what precedes them.
std::span<const uint8_t> Unseal(std::span<const uint8_t> bytes) {
  // 8 bytes are the two trailing numbers; what remains is larger than an ELF header, so the header
  // can be read afterwards.
  Check(bytes.size() > 8 + sizeof(Elf64_Ehdr) && std::memcmp(bytes.data(), ELFMAG, SELFMAG) == 0, "no library");
  std::span<const uint8_t> library = bytes.first(bytes.size() - 8);
  auto checksum = Read<uint32_t>(bytes, library.size(), "the checksum");
  auto length = Read<uint32_t>(bytes, library.size() + 4, "the length");
  // Compared before the checksum, so that a cut file gets its own message. Only the low 32 bits of
  // the length count.
  Check(length == static_cast<uint32_t>(library.size()), "it is cut off, or something was added");
  Check(checksum == crc32_z(0, library.data(), library.size()), "it is damaged");
  return library;
}

void CheckSegments(std::span<const uint8_t> library, const Elf64_Ehdr& header) {
  Check(header.e_phentsize == sizeof(Elf64_Phdr), "program headers of an unknown size");
  bool dynamic = false;
  for (uint64_t i = 0; i < header.e_phnum; ++i) {
    auto segment = Read<Elf64_Phdr>(library, header.e_phoff + i * sizeof(Elf64_Phdr), "a program header");
    if (segment.p_type != PT_LOAD && segment.p_type != PT_DYNAMIC) continue;
    Part(library, segment.p_offset, segment.p_filesz, "a segment");
    // A segment may take more memory than it has bytes in the file, but not less. Keeping address
    // and size to half the range each stops their sum from wrapping.
    Check(segment.p_memsz >= segment.p_filesz && segment.p_vaddr <= UINT64_MAX / 2 && segment.p_memsz <= UINT64_MAX / 2,
          "a segment of impossible size");
    dynamic |= segment.p_type == PT_DYNAMIC;
  }
  Check(dynamic, "it cannot be linked");
}

// Needs CheckSegments to have run: it bounds the offset and size of the dynamic segment, so the
// end of the inner loop cannot wrap. Address and size are separate entries and may come in either
// order.
ModuleImage::Initializers FindInitializers(std::span<const uint8_t> library, const Elf64_Ehdr& header) {
  ModuleImage::Initializers table;
  for (uint64_t i = 0; i < header.e_phnum; ++i) {
    auto segment = Read<Elf64_Phdr>(library, header.e_phoff + i * sizeof(Elf64_Phdr), "a program header");
    if (segment.p_type != PT_DYNAMIC) continue;
    for (uint64_t at = segment.p_offset; at < segment.p_offset + segment.p_filesz; at += sizeof(Elf64_Dyn)) {
      auto entry = Read<Elf64_Dyn>(library, at, "an entry for the linker");
      if (entry.d_tag == DT_INIT_ARRAY) table.address = entry.d_un.d_ptr;
      if (entry.d_tag != DT_INIT_ARRAYSZ) continue;
      table.size = entry.d_un.d_val;
      // The offset in the file of the size value itself, not of its entry.
      table.sizePlace = at + offsetof(Elf64_Dyn, d_un);
    }
  }
  Check(table.address && table.size, "it has no initializers");
  return table;
}

std::span<const uint8_t> FindSection(std::span<const uint8_t> library, const Elf64_Ehdr& header, std::string_view name) {
  Check(header.e_shentsize == sizeof(Elf64_Shdr) && header.e_shstrndx < header.e_shnum, "no names of sections");
  auto section = [&](uint64_t index) {
    return Read<Elf64_Shdr>(library, header.e_shoff + index * sizeof(Elf64_Shdr), "a section header");
  };
  Elf64_Shdr table = section(header.e_shstrndx);
  std::span<const uint8_t> names = Part(library, table.sh_offset, table.sh_size, "the table of names");
  for (uint64_t i = 0; i < header.e_shnum; ++i) {
    Elf64_Shdr found = section(i);
    // Leaves room for the name and its zero byte: "kestrum.stamp" has 13 characters, so at least
    // 14 bytes must remain. Without this, the comparison below could read past the table.
    if (found.sh_name >= names.size() || names.size() - found.sh_name <= name.size()) continue;
    const uint8_t* text = names.data() + found.sh_name;
    if (std::memcmp(text, name.data(), name.size()) != 0 || text[name.size()] != 0) continue;
    return Part(library, found.sh_offset, found.sh_size, "a section");
  }
  // A missing section is no error here; the caller sees an empty span and decides.
  return {};
}

// Takes the next text, which a zero byte ends.
std::string TakeText(std::span<const uint8_t>& bytes) {
  const void* end = bytes.empty() ? nullptr : std::memchr(bytes.data(), 0, bytes.size());
  Check(end, "its description has no end");
  // Stops at the zero byte found above. The caller's span then moves past it, so repeated calls
  // walk through the texts.
  std::string text(reinterpret_cast<const char*>(bytes.data()));
  bytes = bytes.subspan(text.size() + 1);
  return text;
}

ModuleImage ReadImage(std::span<const uint8_t> bytes) {
  ModuleImage image;
  image.library = Unseal(bytes);
  auto header = Read<Elf64_Ehdr>(image.library, 0, "the header");
  Check(header.e_ident[EI_CLASS] == ELFCLASS64 && header.e_ident[EI_DATA] == ELFDATA2LSB && header.e_machine == kMachine,
        "it is made for another machine");
  Check(header.e_type == ET_DYN, "no library");
  CheckSegments(image.library, header);
  image.initializers = FindInitializers(image.library, header);

  std::span<const uint8_t> description = FindSection(image.library, header, "kestrum.module");
  std::span<const uint8_t> stamp = FindSection(image.library, header, "kestrum.stamp");
  Check(!description.empty() && !stamp.empty(), "it has no metadata");
  image.stamp = TakeText(stamp);
  // Names and values alternate until an empty name ends the list; without that end, TakeText
  // throws.
  for (std::string name = TakeText(description); !name.empty(); name = TakeText(description)) {
    std::string value = TakeText(description);
    if (name == "name") image.info.name = value;
    else if (name == "version") image.info.fullName = image.info.name + ", Version=" + value;
    else if (name == "entry") image.entryClass = value;
    else if (name == "file") image.file = value;
    else image.info.metadata.emplace_back(std::move(name), std::move(value));
  }
  Check(!image.info.name.empty(), "it has no name");
  return image;
}

}  // namespace

// Puts the source in front of the reason, which the inner steps do not know. Other kinds of
// exception pass through unchanged.
ModuleImage ModuleImage::Read(std::span<const uint8_t> bytes, const std::string& source) {
  try {
    return ReadImage(bytes);
  } catch (const InvalidDataException& error) {
    throw InvalidDataException(source + " is no sound module image: " + error.GetMessage());
  }
}

}  // namespace rt
