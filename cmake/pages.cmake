# Builds the pages in web/ and packs them into the library quelvane_pages, which gives packed_pages() (src/packed_pages/packed_pages.h).

find_program(NPM npm REQUIRED)
find_program(NODE NAMES node nodejs REQUIRED)
set(WEB ${CMAKE_SOURCE_DIR}/web)
set(PAGES ${CMAKE_BINARY_DIR}/pages)
file(MAKE_DIRECTORY ${PAGES})

# All presets share one node_modules; npm writes this file at the end of an install.
add_custom_command(
  OUTPUT ${WEB}/node_modules/.package-lock.json
  COMMAND ${NPM} ci --no-audit --no-fund --loglevel=error
  DEPENDS ${WEB}/package.json ${WEB}/package-lock.json
  WORKING_DIRECTORY ${WEB}
  COMMENT "Installing the pages' packages")

file(GLOB_RECURSE WEB_SOURCES CONFIGURE_DEPENDS ${WEB}/src/* ${WEB}/public/*)
add_custom_command(
  OUTPUT ${PAGES}/pages.bin ${PAGES}/pages.inc
  COMMAND ${NPM} run --silent build -- --outDir ${PAGES}/dist --emptyOutDir --logLevel warn
  COMMAND ${NODE} tools/pack.mjs ${PAGES}/dist ${PAGES}
  DEPENDS ${WEB_SOURCES} ${WEB}/index.html ${WEB}/vite.config.ts ${WEB}/tools/pack.mjs
          ${WEB}/node_modules/.package-lock.json
  WORKING_DIRECTORY ${WEB}
  COMMENT "Building the pages")

add_library(quelvane_pages STATIC src/packed_pages/packed_pages.cpp src/packed_pages/bytes.S)
set_source_files_properties(src/packed_pages/bytes.S PROPERTIES OBJECT_DEPENDS ${PAGES}/pages.bin)
set_source_files_properties(src/packed_pages/packed_pages.cpp PROPERTIES OBJECT_DEPENDS ${PAGES}/pages.inc)
target_include_directories(quelvane_pages PRIVATE ${PAGES})
target_compile_options(quelvane_pages PRIVATE $<$<COMPILE_LANGUAGE:ASM>:-I${PAGES}>)
target_link_libraries(quelvane_pages PUBLIC quelvane_core)
