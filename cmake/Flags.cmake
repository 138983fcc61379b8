set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_POSITION_INDEPENDENT_CODE ON)
set(CMAKE_LINK_DEPENDS_NO_SHARED ON)
set(CMAKE_EXPORT_COMPILE_COMMANDS ON)
set(CMAKE_BUILD_WITH_INSTALL_RPATH OFF)
set(KESTRUM_FLAGS "-O1 -g1" CACHE STRING "optimisation, debug and sanitizer flags of the preset")

# The system's own libraries keep default visibility: a type or a function must have one identity in the whole process.
string(CONCAT warnings "-Wall -Wextra -Werror -Wno-invalid-offsetof -Wno-missing-field-initializers "
  "-Wno-unused-parameter -Wno-missing-braces -Wno-undefined-func-template")
# Paths inside the objects are relative, so that all worktrees and clones share the compiler cache.
string(REPLACE " " "\\ " folder "${CMAKE_SOURCE_DIR}")
string(REPLACE " " "\\ " build "${CMAKE_BINARY_DIR}")
set(prefixes "-ffile-prefix-map=${build}=build -ffile-prefix-map=${folder}=.")
# "char" has no sign on phones' processors; here neither.
set(CMAKE_CXX_FLAGS "${CMAKE_CXX_FLAGS} -funsigned-char ${KESTRUM_FLAGS} ${warnings} ${prefixes} -fno-fast-math -ffp-contract=off")
set(linking "-fuse-ld=lld -Wl,--no-as-needed")
# Only what several libraries may define, such as inline functions, is looked up in the whole process: calls inside a
# library are direct.
set(CMAKE_SHARED_LINKER_FLAGS "${linking} -Wl,-Bsymbolic-non-weak-functions")
set(CMAKE_MODULE_LINKER_FLAGS "-fuse-ld=lld")
set(CMAKE_EXE_LINKER_FLAGS "${linking}")

find_program(CCACHE ccache)
if(CCACHE)
  set(CMAKE_CXX_COMPILER_LAUNCHER ${CMAKE_COMMAND} -E env CCACHE_BASEDIR=${CMAKE_SOURCE_DIR} CCACHE_DEPEND=1
    CCACHE_PCH_EXTSUM=1 CCACHE_SLOPPINESS=pch_defines,time_macros,include_file_mtime,include_file_ctime ${CCACHE})
endif()
