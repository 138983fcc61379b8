/*
 * Entry points of the serializer, all built alike: enter the registry, wrap the bytes in a writer
 * or reader, and let the formatter of the type do the work. The variants for a type take a pointer
 * to the variable, those for an object the object itself.
 */
#include "saving/stowbin-hybrid/StowbinSerializer.h"

#include "saving/stowbin-hybrid/internal/FormatterRegistry.h"

namespace Stowbin {

using Internal::FormatterRegistry;

void StowbinSerializer::Serialize(const rt::Type& type, const void* value, std::vector<uint8_t>& bytes,
                                  const SerializerOptions* options) {
  // Declared before the formatter is fetched and so released last: the registry must not change
  // while a formatter from it is at work.
  FormatterRegistry::Use use(type.IsUnloadable());
  Internal::Writer writer(bytes, options);
  FormatterRegistry::Get(type).Write(writer, value);
  // Reached just when nothing has thrown; without this call the writer takes back what it
  // appended.
  writer.Keep();
}

size_t StowbinSerializer::Deserialize(const rt::Type& type, std::span<const uint8_t> bytes, void* value,
                                      const SerializerOptions* options) {
  FormatterRegistry::Use use(type.IsUnloadable());
  Internal::Reader reader(bytes, options);
  FormatterRegistry::Get(type).Read(reader, value);
  // Bytes left over are no error; the caller learns from the position where the value ended.
  return reader.GetPosition();
}

void StowbinSerializer::SerializeObject(const rt::Type& declared, rt::Object* object, std::vector<uint8_t>& bytes,
                                        const SerializerOptions* options) {
  FormatterRegistry::Use use(declared.IsUnloadable());
  Internal::Writer writer(bytes, options);
  FormatterRegistry::GetForClass(declared).WriteObject(writer, object);
  writer.Keep();
}

rt::Ref<rt::Object> StowbinSerializer::DeserializeObject(const rt::Type& declared, std::span<const uint8_t> bytes,
                                                         rt::Ref<rt::Object> existing,
                                                         const SerializerOptions* options) {
  FormatterRegistry::Use use(declared.IsUnloadable());
  Internal::Reader reader(bytes, options);
  return FormatterRegistry::GetForClass(declared).ReadObject(reader, existing.Get());
}

}  // namespace Stowbin
