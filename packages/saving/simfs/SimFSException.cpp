/*
 * Builds the message of a file system failure from the name of its code and keeps the code itself
 * for callers that have to tell failures apart.
 */
#include "saving/simfs/SimFSException.h"

#include "engine/core/Enum.h"

namespace SimFS {

// These names end up in the messages, so a new code belongs here too. UnableToDeleteFile is not
// listed because it shares its value with UnableToAllocateMoreSpaces.
RT_ENUM(ExceptionType, UnknownFileFormat, FileIsNotEmpty, UnableToAllocateBlockGroup, InvalidHead, InternalError,
        InvalidOperation, InconsistantDataValue, UnsaveChangesMade, NotEnoughBits, BlockGroupNotTheSame,
        InvalidBlockGroup, WrongBit, BitmapMessedUp, BlockIndexOutOfRange, InvalidBlockOffset, InvalidFileStream,
        FileTooLarge, NotAllocated, FileNotFound, FileAlreadyExists, FileAlreadyOpened, MissingTransaction,
        TransactionAlreadySet, UnableToAllocateMoreSpaces, InvalidInode, UnableToAllocateInode, InvalidDirectory,
        InvalidNameOrPath, DirectoryNotFound, DirectoryAlreadyExists, DirectoryAlreadyDisposed, DirectoryAlreadyDeleted,
        TransactionAlreadyDisposed, TransactionIsAlreadyCommiting, TransactionMismatch, InvalidBuffer, BufferIsOccupied,
        BufferCannotBeOccupied, UnableToRentBuffer)

SimFSException::SimFSException(ExceptionType type, std::string_view message, std::exception_ptr inner)
    : Exception(fmt::format("[{}]{}", rt::EnumName(type), message), std::move(inner)), _type(type) {}

}  // namespace SimFS
