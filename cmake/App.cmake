# app_package(LIBS ...): the folder is a package of its room; all .cpp below it, its tests/*.cpp as one test program.
# app_game(name METADATA AppId=hall ...): the folder is a game's code module, games/<name>.dll.bytes in the build folder;
# what lies in its folder "content" becomes the bundles and catalogs in games/<name>/. app_game_part(name): code and
# content that games share, each with a copy of its own: app_game(hall PARTS name).
# One below a folder tests/ goes to test-games/; tests that load it say app_package(GAMES name), those that play the test
# films app_package(FILMS). With SHARDS 4 the tests of a large program are dealt out to four runs of it, which go side by
# side.
# app_lua_game(name): the folder is a 2D game, written in Lua; app_lua_module(ID): what such games share. See below.
# app_program(name LIBS ...): a program of tools/, host/ or benchmarks/.

# One header compiled in advance for everything, one more for tests. Packages include it by a relative-safe path,
# with a checksum file that stands for it in the compiler cache.
function(app_precompile name header)
  file(WRITE ${CMAKE_BINARY_DIR}/${name}.cpp.in "")
  configure_file(${CMAKE_BINARY_DIR}/${name}.cpp.in ${CMAKE_BINARY_DIR}/${name}.cpp COPYONLY)
  add_library(${name} OBJECT ${CMAKE_BINARY_DIR}/${name}.cpp)
  # Named without the checkout's path, which would stand in every dependency file and end all sharing of the cache.
  target_include_directories(${name} PRIVATE ${CMAKE_SOURCE_DIR})
  target_precompile_headers(${name} PRIVATE <${header}>)
  set_target_properties(${name} PROPERTIES CXX_COMPILER_LAUNCHER "")
  file(READ ${CMAKE_SOURCE_DIR}/${header} text)
  execute_process(COMMAND dpkg-query -W libfmt-dev libgtest-dev libstdc++-12-dev OUTPUT_VARIABLE versions ERROR_QUIET)
  file(WRITE ${CMAKE_BINARY_DIR}/CMakeFiles/${name}.dir/cmake_pch.hxx.pch.sum
    "${text}\n${CMAKE_CXX_COMPILER_VERSION}\n${KESTRUM_FLAGS}\n${versions}")
endfunction()
app_precompile(pch cmake/Precompiled.h)
app_precompile(pch-tests cmake/PrecompiledTests.h)

function(app_use_precompiled target name)
  set(header ${CMAKE_BINARY_DIR}/CMakeFiles/${name}.dir/cmake_pch.hxx)
  # Everything is compiled as the header was: programs would get -fPIE.
  set_target_properties(${target} PROPERTIES POSITION_INDEPENDENT_CODE OFF)
  target_compile_options(${target} PRIVATE -fPIC "SHELL:-include '${header}'" -Winvalid-pch -Werror=invalid-pch)
  get_target_property(sources ${target} SOURCES)
  set_source_files_properties(${sources} TARGET_DIRECTORY ${target} PROPERTIES OBJECT_DEPENDS ${header}.pch)
  add_dependencies(${target} ${name})
endfunction()

# The .cpp files below a folder, without those of packages that lie in it and without tests.
function(app_sources result folder)
  file(GLOB_RECURSE found CONFIGURE_DEPENDS ${folder}/*.cpp)
  file(GLOB_RECURSE inner CONFIGURE_DEPENDS ${folder}/CMakeLists.txt)
  foreach(file IN LISTS inner)
    get_filename_component(other ${file} DIRECTORY)
    if(NOT other STREQUAL folder)
      list(FILTER found EXCLUDE REGEX "^${other}/")
    endif()
  endforeach()
  list(FILTER found EXCLUDE REGEX "^${folder}/tests/")
  set(${result} ${found} PARENT_SCOPE)
endfunction()

function(app_package)
  cmake_parse_arguments(ARG "FILMS" "SHARDS" "LIBS;TEST_LIBS;GAMES" ${ARGN})
  file(RELATIVE_PATH path ${CMAKE_SOURCE_DIR} ${CMAKE_CURRENT_SOURCE_DIR})
  string(REGEX REPLACE "^packages/" "" path ${path})
  string(REGEX REPLACE "/.*" "" room ${path})
  string(REPLACE "/" "." name ${path})
  app_sources(sources ${CMAKE_CURRENT_SOURCE_DIR})
  if(sources)
    add_library(${name}.o OBJECT ${sources})
    target_include_directories(${name}.o PRIVATE ${CMAKE_SOURCE_DIR} ${CMAKE_SOURCE_DIR}/packages)
    target_link_libraries(${name}.o PRIVATE ${ARG_LIBS})
    app_use_precompiled(${name}.o pch)
    set_property(GLOBAL APPEND PROPERTY room-${room} ${name}.o)
    set_property(GLOBAL APPEND PROPERTY room-libs-${room} ${ARG_LIBS})
  endif()
  # What the engine's Resources find.
  file(GLOB resources CONFIGURE_DEPENDS ${CMAKE_CURRENT_SOURCE_DIR}/resources)
  if(resources)
    file(MAKE_DIRECTORY ${CMAKE_BINARY_DIR}/resources)
    file(CREATE_LINK ${resources} ${CMAKE_BINARY_DIR}/resources/${name} SYMBOLIC)
  endif()
  file(GLOB tests CONFIGURE_DEPENDS tests/*.cpp)
  if(tests)
    app_test(${name} ${path} ${room} "${tests}" "${ARG_LIBS};${ARG_TEST_LIBS}" ${ARG_SHARDS})
    foreach(game IN LISTS ARG_GAMES)
      add_dependencies(${name}.test test-${game}.game)
    endforeach()
    if(ARG_FILMS)
      add_dependencies(${name}.test test.films)
    endif()
  endif()
endfunction()

# One test program, linked against its room and registered under the package's path. One more argument: its shards.
function(app_test name path room tests libs)
  add_executable(${name}.test ${tests})
  target_include_directories(${name}.test PRIVATE ${CMAKE_SOURCE_DIR} ${CMAKE_SOURCE_DIR}/packages)
  app_use_precompiled(${name}.test pch-tests)
  set_property(GLOBAL APPEND PROPERTY app-tests ${name}.test)
  set_property(TARGET ${name}.test PROPERTY app-room ${room})
  target_link_libraries(${name}.test PRIVATE ${libs} lib::fmt Threads::Threads)
  # Exported, so that games which tests load share types with them, and traces show names.
  set_target_properties(${name}.test PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/tests)
  target_link_options(${name}.test PRIVATE -rdynamic)
  set(shards 1 ${ARGN})
  list(GET shards -1 shards)
  foreach(shard RANGE 1 ${shards})
    set(test ${path})
    if(shards GREATER 1)
      string(APPEND test /shard-${shard})
    endif()
    math(EXPR index "${shard} - 1")
    add_test(NAME ${test} COMMAND ${name}.test WORKING_DIRECTORY ${CMAKE_SOURCE_DIR})
    # New blocks are filled, or what a freed one held would pass for a reference to a game in the search for its holders.
    set_tests_properties(${test} PROPERTIES TIMEOUT 600 ENVIRONMENT
      "GTEST_TOTAL_SHARDS=${shards};GTEST_SHARD_INDEX=${index};LSAN_OPTIONS=use_stacks=0:suppressions='${CMAKE_SOURCE_DIR}/cmake/leaks.txt':print_suppressions=0;ASAN_OPTIONS=detect_stack_use_after_return=0:detect_odr_violation=0:max_malloc_fill_size=4194304;UBSAN_OPTIONS=print_stacktrace=1;TSAN_OPTIONS=suppressions='${CMAKE_SOURCE_DIR}/cmake/races.txt'")
  endforeach()
endfunction()

function(app_room room)
  cmake_parse_arguments(ARG "" "" "USES" ${ARGN})
  get_property(objects GLOBAL PROPERTY room-${room})
  get_property(libs GLOBAL PROPERTY room-libs-${room})
  file(WRITE ${CMAKE_BINARY_DIR}/rooms/${room}.cpp.in "")
  configure_file(${CMAKE_BINARY_DIR}/rooms/${room}.cpp.in ${CMAKE_BINARY_DIR}/rooms/${room}.cpp COPYONLY)
  add_library(${room} SHARED ${CMAKE_BINARY_DIR}/rooms/${room}.cpp)
  foreach(object IN LISTS objects)
    target_sources(${room} PRIVATE $<TARGET_OBJECTS:${object}>)
  endforeach()
  target_link_libraries(${room} PRIVATE ${libs} PUBLIC ${ARG_USES} lib::fmt Threads::Threads)
  set_property(GLOBAL APPEND PROPERTY rooms ${room} ${libs})
  set_target_properties(${room} PROPERTIES OUTPUT_NAME kestrum-${room} LIBRARY_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/lib)
endfunction()

# The platform's headers. Games see them at default visibility, so that what they define has one identity in the whole
# process, while a game's own classes are hidden and never mixed up with namesakes: each header has a small one in front.
file(GLOB_RECURSE headers RELATIVE ${CMAKE_SOURCE_DIR} CONFIGURE_DEPENDS engine/*.h packages/*.h)
list(FILTER headers EXCLUDE REGEX "/(tests|internal)/")
foreach(header IN LISTS headers)
  string(REGEX REPLACE "^packages/" "" name ${header})
  if(NOT EXISTS ${CMAKE_BINARY_DIR}/visible/${name})
    file(WRITE ${CMAKE_BINARY_DIR}/visible/${name}
      "#pragma GCC visibility push(default)\n#include_next \"${name}\"\n#pragma GCC visibility pop\n")
  endif()
endforeach()

# One small object in the engine and in every game: a changed header compiles it again and links them, no more.
add_custom_command(OUTPUT ${CMAKE_BINARY_DIR}/Stamp.cpp DEPENDS ${headers} ${CMAKE_SOURCE_DIR}/cmake/stamp.sh
  COMMAND ${CMAKE_SOURCE_DIR}/cmake/stamp.sh ${CMAKE_BINARY_DIR}/Stamp.cpp
    "${CMAKE_CXX_COMPILER_VERSION} ${CMAKE_CXX_STANDARD} ${KESTRUM_FLAGS}"
  WORKING_DIRECTORY ${CMAKE_SOURCE_DIR} COMMENT "Stamp of the platform" VERBATIM)
add_library(stamp OBJECT ${CMAKE_BINARY_DIR}/Stamp.cpp)
set_property(GLOBAL APPEND PROPERTY room-engine stamp)

# Packs the folder "content". TYPES .song=Kestrum.Hall.Song names the class of the game's own that reads such files.
# PARTS are folders with further content. Each file x.tune is played into x.wav first, see tools/kestrum-tunes,
# and each x.film is shot into x.mp4, see tools/kestrum-films. With DATA_PACKS, what authors wrote on the entities of a
# simulated world goes into data packs, see tools/kestrum-pack/data-packs.
function(app_content name output app_id)
  cmake_parse_arguments(ARG "DATA_PACKS" "" "TYPES;PARTS" ${ARGN})
  list(TRANSFORM ARG_TYPES PREPEND "--type;")
  set(content ${CMAKE_CURRENT_SOURCE_DIR}/content)
  file(GLOB_RECURSE files CONFIGURE_DEPENDS ${content}/*)
  set(gather "")
  set(origins "")
  set(tools kestrum-pack)
  set(tunes ${files})
  list(FILTER tunes INCLUDE REGEX "\\.(tune|film)$")
  if(ARG_PARTS OR tunes)
    set(folders ${ARG_PARTS} ${content})
    set(content ${CMAKE_CURRENT_BINARY_DIR}/content)
    set(gather COMMAND ${CMAKE_COMMAND} -E rm -rf ${content})
    foreach(folder IN LISTS folders)
      list(APPEND gather COMMAND ${CMAKE_COMMAND} -E copy_directory ${folder} ${content}
        COMMAND kestrum-tunes ${folder} ${content})
      list(APPEND origins --from ${folder})
      file(GLOB_RECURSE more CONFIGURE_DEPENDS ${folder}/*)
      list(APPEND files ${more})
    endforeach()
    if(files MATCHES "\\.film(;|$)")
      list(APPEND tools kestrum-films)
      list(APPEND gather COMMAND kestrum-films ${origins} ${content})
    endif()
    list(APPEND tools kestrum-tunes)
  endif()
  if(ARG_DATA_PACKS)
    if(NOT origins)
      set(origins --from ${content})
    endif()
    set(packed ${CMAKE_CURRENT_BINARY_DIR}/packed)
    list(APPEND tools kestrum-data-packs)
    list(APPEND gather COMMAND ${CMAKE_COMMAND} -E rm -rf ${packed} COMMAND kestrum-data-packs ${origins} ${content} ${packed})
    set(content ${packed})
  endif()
  # The system reads a game's launch options from beside its bundles.
  file(GLOB options CONFIGURE_DEPENDS ${CMAKE_CURRENT_SOURCE_DIR}/launchOptions.json)
  set(add_options "")
  if(options)
    list(APPEND files ${options})
    set(add_options COMMAND ${CMAKE_COMMAND} -E copy ${options} ${output})
  endif()
  # A file that is deleted or renamed makes no other newer, but it changes this list.
  set(names ${CMAKE_CURRENT_BINARY_DIR}/${name}.content.txt)
  file(CONFIGURE OUTPUT ${names} CONTENT "@files@" @ONLY)
  add_custom_command(OUTPUT ${output}/catalog.json DEPENDS ${tools} ${files} ${names}
    COMMENT "Content of ${name}" VERBATIM
    ${gather}
    COMMAND ${CMAKE_COMMAND} -E rm -rf ${output}
    COMMAND kestrum-pack --app ${app_id} ${ARG_TYPES} ${origins} ${content} ${output}
    ${add_options})
  add_custom_target(${name}.content DEPENDS ${output}/catalog.json)
endfunction()

# The target name.films shoots the .film files of a folder into "films" in the build folder.
function(app_films name folder)
  file(GLOB scripts CONFIGURE_DEPENDS ${folder}/*.film)
  foreach(script IN LISTS scripts)
    get_filename_component(film ${script} NAME_WE)
    set(film ${CMAKE_BINARY_DIR}/films/${film}.mp4)
    add_custom_command(OUTPUT ${film} DEPENDS kestrum-films ${script} COMMAND kestrum-films ${script} ${film} VERBATIM)
    list(APPEND films ${film})
  endforeach()
  add_custom_target(${name}.films DEPENDS ${films})
endfunction()

# Compiled as games are.
function(app_use_platform target)
  target_include_directories(${target} PRIVATE ${CMAKE_BINARY_DIR}/visible ${CMAKE_SOURCE_DIR} ${CMAKE_SOURCE_DIR}/packages)
  app_use_precompiled(${target} pch)
  target_compile_options(${target} PRIVATE -fvisibility=hidden)
endfunction()

function(app_game_part name)
  app_sources(sources ${CMAKE_CURRENT_SOURCE_DIR})
  add_library(${name} OBJECT ${sources})
  app_use_platform(${name})
endfunction()

# Where a game is built, and what its target is called. Those of tests lie apart and have a hyphen in their targets' names:
# an author may call his game as he likes.
function(app_game_place name folder target)
  file(RELATIVE_PATH path ${CMAKE_SOURCE_DIR} ${CMAKE_CURRENT_SOURCE_DIR})
  if(path MATCHES "(^|/)tests/")
    set(${folder} ${CMAKE_BINARY_DIR}/test-games PARENT_SCOPE)
    set(${target} test-${name} PARENT_SCOPE)
  else()
    set(${folder} ${CMAKE_BINARY_DIR}/games PARENT_SCOPE)
    set(${target} ${name} PARENT_SCOPE)
  endif()
endfunction()

# Builds the games of games/. Their names are in games/games.txt of the build folder, and the desktop host offers them.
add_custom_target(all-games)

# ENTRY names the class that the loader insists on, with or without its namespace. TYPES and DATA_PACKS are those of
# app_content.
function(app_game name)
  cmake_parse_arguments(ARG "DATA_PACKS" "VERSION;ENTRY" "METADATA;LIBS;TYPES;PARTS" ${ARGN})
  if(NOT ARG_VERSION)
    set(ARG_VERSION 1.0.0.0)
  endif()
  if(NOT ARG_ENTRY)
    set(ARG_ENTRY AppBehaviour)
  endif()
  app_game_place(${name} folder target)
  file(RELATIVE_PATH file ${CMAKE_SOURCE_DIR} ${folder}/${name}.so)
  set(description "")
  foreach(pair IN ITEMS name=${name} version=${ARG_VERSION} entry=${ARG_ENTRY} file=${file} LISTS ARG_METADATA)
    string(REGEX MATCH "^([^=]+)=(.*)$" match "${pair}")
    string(APPEND description "\n    \"${CMAKE_MATCH_1}\\0\" \"${CMAKE_MATCH_2}\\0\"")
  endforeach()
  configure_file(${CMAKE_SOURCE_DIR}/cmake/Module.cpp.in ${CMAKE_CURRENT_BINARY_DIR}/Module.cpp @ONLY)

  app_sources(sources ${CMAKE_CURRENT_SOURCE_DIR})
  add_library(${target}.game MODULE ${sources})
  app_use_platform(${target}.game)
  target_sources(${target}.game PRIVATE ${CMAKE_CURRENT_BINARY_DIR}/Module.cpp $<TARGET_OBJECTS:stamp>)
  # The platform is in the process already, wherever its libraries lie: nothing of it is linked.
  target_link_libraries(${target}.game PRIVATE ${ARG_LIBS} ${ARG_PARTS})
  set_target_properties(${target}.game PROPERTIES PREFIX "" OUTPUT_NAME ${name} LIBRARY_OUTPUT_DIRECTORY ${folder})
  file(GLOB content CONFIGURE_DEPENDS ${CMAKE_CURRENT_SOURCE_DIR}/content)
  if(content)
    set(app_id ${name})
    if("${ARG_METADATA}" MATCHES "(^|;)AppId=([^;]*)")
      set(app_id ${CMAKE_MATCH_2})
    endif()
    list(TRANSFORM ARG_PARTS REPLACE "(.+)" "${CMAKE_SOURCE_DIR}/games/\\1/content")
    set(data_packs "")
    if(ARG_DATA_PACKS)
      set(data_packs DATA_PACKS)
    endif()
    app_content(${target} ${folder}/${name} ${app_id} ${data_packs} TYPES ${ARG_TYPES} PARTS ${ARG_PARTS})
    add_dependencies(${target}.game ${target}.content)
  endif()
  file(RELATIVE_PATH path ${CMAKE_SOURCE_DIR} ${CMAKE_CURRENT_SOURCE_DIR})
  if(path MATCHES "^games/[^/]+$")
    add_dependencies(all-games ${target}.game)
    set_property(GLOBAL APPEND_STRING PROPERTY app-games "${name}\n")
  endif()
  # The image ends with its checksum and length, as gzip writes them.
  add_custom_command(TARGET ${target}.game POST_BUILD WORKING_DIRECTORY ${folder} VERBATIM
    COMMAND sh -c "{ cat ${name}.so; gzip -1c ${name}.so | tail -c 8; } > ${name}.dll.bytes")
endfunction()

# What lies in the folder "content" becomes the bundles and the catalog of a 2D module, with each x.tune played into x.wav,
# and the Lua files below "scripts" its script bundle. "entries.json" names a game's first scene and the modules that it needs.
function(app_lua_content name id output)
  set(source ${CMAKE_CURRENT_SOURCE_DIR})
  file(GLOB_RECURSE files CONFIGURE_DEPENDS ${source}/content/* ${source}/scripts/* ${source}/entries.json)
  # Without one a module would not count as installed.
  set(entries ${CMAKE_CURRENT_BINARY_DIR}/${name}.entries/entries.json)
  if(files MATCHES "/entries.json(;|$)")
    set(entries ${source}/entries.json)
  else()
    file(CONFIGURE OUTPUT ${entries} CONTENT "[]")
  endif()
  set(names ${CMAKE_CURRENT_BINARY_DIR}/${name}.content.txt)
  file(CONFIGURE OUTPUT ${names} CONTENT "@files@" @ONLY)
  set(content ${source}/content)
  set(play_tunes "")
  if(files MATCHES "\\.tune(;|$)")
    set(content ${CMAKE_CURRENT_BINARY_DIR}/content)
    set(play_tunes COMMAND ${CMAKE_COMMAND} -E rm -rf ${content}
      COMMAND ${CMAKE_COMMAND} -E copy_directory ${source}/content ${content}
      COMMAND kestrum-tunes ${source}/content ${content})
  endif()
  # The host takes the folder "res" as a sign that a game speaks English.
  add_custom_command(OUTPUT ${output}/catalog_ab.json DEPENDS kestrum-pack kestrum-tunes ${files} ${names}
    COMMENT "Content of ${name}" VERBATIM
    ${play_tunes}
    COMMAND ${CMAKE_COMMAND} -E rm -rf ${output}
    COMMAND kestrum-pack --module ${id} --from ${source}/content ${content} ${output}
    COMMAND kestrum-pack --scripts ${source}/scripts ${output}/LuaScripts
    COMMAND ${CMAKE_COMMAND} -E make_directory ${output}/res
    COMMAND ${CMAKE_COMMAND} -E touch ${output}/res/en
    COMMAND ${CMAKE_COMMAND} -E copy ${entries} ${output})
  add_custom_target(${name}.game DEPENDS ${output}/catalog_ab.json)
endfunction()

# A game in games/ is offered by the desktop host, as those of app_game() are.
function(app_lua_game name)
  app_game_place(${name} folder target)
  app_lua_content(${target} ${name} ${folder}/${name})
  file(RELATIVE_PATH path ${CMAKE_SOURCE_DIR} ${CMAKE_CURRENT_SOURCE_DIR})
  if(path MATCHES "^games/[^/]+$")
    add_dependencies(all-games ${target}.game)
    set_property(GLOBAL APPEND_STRING PROPERTY app-games "${name}\n")
  endif()
endfunction()

# The app ships with the modules of games/, which are built into modules/app/ID; "Framework" is one that every game needs.
# TEST names a test program that has modules of its own instead, in modules/TEST/ID.
function(app_lua_module id)
  cmake_parse_arguments(ARG "" "TEST" "" ${ARGN})
  string(TOLOWER ${id} name)
  if(ARG_TEST)
    app_lua_content(test.${name} ${id} ${CMAKE_BINARY_DIR}/modules/${ARG_TEST}/${id})
  else()
    app_lua_content(${name} ${id} ${CMAKE_BINARY_DIR}/modules/app/${id})
    add_dependencies(all-games ${name}.game)
  endif()
endfunction()

# A program of tools/, host/ or benchmarks/: all .cpp of its folder, linked against the named rooms and libraries.
function(app_program name)
  cmake_parse_arguments(ARG "" "" "LIBS" ${ARGN})
  app_sources(sources ${CMAKE_CURRENT_SOURCE_DIR})
  add_executable(${name} ${sources})
  target_include_directories(${name} PRIVATE ${CMAKE_SOURCE_DIR} ${CMAKE_SOURCE_DIR}/packages)
  app_use_precompiled(${name} pch)
  target_link_libraries(${name} PRIVATE ${ARG_LIBS} lib::fmt Threads::Threads)
  set_target_properties(${name} PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bin)
endfunction()

# What needs all rooms to be known: test programs are linked last.
function(app_finish)
  get_property(games GLOBAL PROPERTY app-games)
  file(WRITE ${CMAKE_BINARY_DIR}/games/games.txt "${games}")
  # Tests find them beside their own, which go first.
  file(MAKE_DIRECTORY ${CMAKE_BINARY_DIR}/test-games)
  string(REGEX REPLACE "\n" ";" games "${games}debug-console")
  foreach(game IN LISTS games)
    if(NOT TARGET test-${game}.game)
      foreach(file ${game} ${game}.so ${game}.dll.bytes)
        file(CREATE_LINK ../games/${file} ${CMAKE_BINARY_DIR}/test-games/${file} SYMBOLIC)
      endforeach()
    endif()
  endforeach()
  file(CREATE_LINK ../games/games.txt ${CMAKE_BINARY_DIR}/test-games/games.txt SYMBOLIC)

  get_property(tests GLOBAL PROPERTY app-tests)
  foreach(test IN LISTS tests)
    get_target_property(room ${test} app-room)
    if(NOT TARGET ${room})
      set(room host)
    endif()
    target_link_libraries(${test} PRIVATE test-support ${room})
  endforeach()

  # A changed library links no program again, so that a test would meet a function first that nobody wrote. This one is
  # linked each time, and names them all.
  get_property(rooms GLOBAL PROPERTY rooms)
  file(WRITE ${CMAKE_BINARY_DIR}/links.cpp.in "int main() {}\n")
  configure_file(${CMAKE_BINARY_DIR}/links.cpp.in ${CMAKE_BINARY_DIR}/links.cpp COPYONLY)
  add_executable(tests.links.test EXCLUDE_FROM_ALL ${CMAKE_BINARY_DIR}/links.cpp)
  target_link_libraries(tests.links.test PRIVATE ${rooms})
  target_link_options(tests.links.test PRIVATE -Wl,--error-limit=0)
  set_target_properties(tests.links.test PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/tests LINK_DEPENDS_NO_SHARED OFF)
  add_test(NAME tests/links COMMAND ${CMAKE_COMMAND} --build ${CMAKE_BINARY_DIR} --target tests.links.test)
endfunction()
