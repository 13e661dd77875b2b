# An installation that has been moved runs projects by itself. README's host and the example plug-in are built against
# it as their authors would do it, and run: cmake -DSOURCE=... -DBUILD=... -P Installation.cmake
set(HOME ${BUILD}/Installation)
set(TARVO ${HOME}/Tarvo)
file(REMOVE_RECURSE ${HOME})
foreach(LOCATION USER_OPTIONS MACHINE_OPTIONS DOCUMENTS REGISTRY TEMPORARY LOCKS)
  set(ENV{TARVO_${LOCATION}} ${HOME}/${LOCATION})
endforeach()

function(run)
  execute_process(COMMAND ${ARGV} OUTPUT_VARIABLE OUTPUT ERROR_VARIABLE OUTPUT RESULT_VARIABLE RESULT)
  if(NOT RESULT EQUAL 0)
    message(FATAL_ERROR "${ARGV}: ${RESULT}\n${OUTPUT}")
  endif()
  set(OUTPUT "${OUTPUT}" PARENT_SCOPE)
endfunction()

function(expect_output PATTERN)
  if(NOT OUTPUT MATCHES "${PATTERN}")
    message(FATAL_ERROR "Expected: ${PATTERN}\n${OUTPUT}")
  endif()
endfunction()

# What follows the two folders are patterns of names.
function(expect_installed FOLDER_OF_BUILD FOLDER)
  list(TRANSFORM ARGN PREPEND ${BUILD}/${FOLDER_OF_BUILD}/)
  file(GLOB NAMES RELATIVE ${BUILD}/${FOLDER_OF_BUILD} ${ARGN})
  foreach(NAME ${NAMES})
    if(NOT EXISTS ${FOLDER}/${NAME})
      message(FATAL_ERROR "${NAME} is not installed in ${FOLDER}")
    endif()
  endforeach()
endfunction()

function(build FOLDER NAME)
  run(${CMAKE_COMMAND} -G Ninja -S ${FOLDER} -B ${HOME}/${NAME} -DCMAKE_PREFIX_PATH=${TARVO}
      -DCMAKE_CXX_COMPILER_LAUNCHER=${LAUNCHER})
  run(${CMAKE_COMMAND} --build ${HOME}/${NAME})
endfunction()

function(save_block_of_readme LANGUAGE FILE)
  file(READ ${SOURCE}/README.md README)
  string(REGEX MATCH "```${LANGUAGE}\n([^`]*)```" BLOCK "${README}")
  file(WRITE ${FILE} "${CMAKE_MATCH_1}")
endfunction()

run(${CMAKE_COMMAND} --install ${BUILD} --prefix ${HOME}/First)
file(RENAME ${HOME}/First ${TARVO})

# It takes no library from this build, and has its plug-ins, bridges and assemblies where they are looked for.
run(ldd ${TARVO}/bin/RunProject)
expect_output("libTarvo.Core[^\n]*/Installation/Tarvo/")
string(REGEX MATCH "=> ([^\n]*)/libTarvo.Core" LINE "${OUTPUT}")
expect_installed(Lib ${CMAKE_MATCH_1} *.so *.dll *.xml)
expect_installed(Bin ${TARVO}/bin *.bpl Kelquin.*.dll)

# The second needs a plug-in, the third the example package.
file(COPY ${SOURCE}/Examples/2-decisions.orp5 ${SOURCE}/Examples/8-spelling.orp5 ${SOURCE}/Examples/9-backup.orp5
     DESTINATION ${HOME}/Projects)
run(${TARVO}/bin/RunProject ${HOME}/Projects/8-spelling.orp5)
run(${TARVO}/bin/RunProject ${HOME}/Projects/9-backup.orp5)

save_block_of_readme(cpp ${HOME}/Readme/Host.cpp)
save_block_of_readme(cmake ${HOME}/Readme/CMakeLists.txt)
build(${HOME}/Readme Host)
run(${HOME}/Host/Host ${HOME}/Projects/2-decisions.orp5)

build(${SOURCE}/Examples/PlugIn Greet)
file(COPY ${HOME}/Greet/Greet.bpl DESTINATION ${TARVO}/bin)
file(WRITE ${HOME}/Projects/Greet.orp5 "project
begin
  target
  begin
    name = Default
    rootaction
    begin
      action.example.greet
      begin
        person = World
      end
    end
  end
end
")
run(${TARVO}/bin/RunProject ${HOME}/Projects/Greet.orp5)
expect_output("Information: Hello, World")
