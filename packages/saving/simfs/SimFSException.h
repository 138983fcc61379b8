#pragma once
#include "engine/core/Exception.h"

namespace SimFS {

enum class ExceptionType : int32_t {
  // The container.
  UnknownFileFormat = 100,
  FileIsNotEmpty,
  UnableToAllocateBlockGroup,
  InvalidHead,
  // General.
  InternalError = 200,
  InvalidOperation,
  InconsistantDataValue,
  UnsaveChangesMade,
  // Block groups and bitmaps.
  NotEnoughBits = 300,
  BlockGroupNotTheSame,
  InvalidBlockGroup,
  WrongBit,
  BitmapMessedUp,
  BlockIndexOutOfRange,
  InvalidBlockOffset,
  // Files.
  InvalidFileStream = 400,
  FileTooLarge,
  NotAllocated,
  FileNotFound,
  FileAlreadyExists,
  FileAlreadyOpened,
  MissingTransaction = 408,
  TransactionAlreadySet,
  UnableToAllocateMoreSpaces,
  UnableToDeleteFile = UnableToAllocateMoreSpaces,
  // Inodes.
  InvalidInode = 500,
  UnableToAllocateInode,
  // Directories.
  InvalidDirectory = 600,
  InvalidNameOrPath,
  DirectoryNotFound,
  DirectoryAlreadyExists,
  DirectoryAlreadyDisposed,
  DirectoryAlreadyDeleted,
  // Transactions.
  TransactionAlreadyDisposed = 700,
  TransactionIsAlreadyCommiting,
  TransactionMismatch,
  // Reserved for buffers.
  InvalidBuffer = 800,
  BufferIsOccupied,
  BufferCannotBeOccupied,
  UnableToRentBuffer,
};

// A failure of the file system. Its message is the code's name in square brackets, then the given text.
class SimFSException : public rt::Exception {
 public:
  explicit SimFSException(ExceptionType type, std::string_view message = "The file system reported an error.",
                          std::exception_ptr inner = nullptr);
  std::string_view GetTypeName() const override { return "SimFSException"; }
  ExceptionType GetExceptionType() const { return _type; }

 private:
  ExceptionType _type;
};

}  // namespace SimFS
