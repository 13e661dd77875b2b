# The example plug-in is built as its author would do it, and runs: cmake -DSOURCE=... -DBUILD=... -P Installation.cmake
set(HOME ${BUILD}/Installation)
file(REMOVE_RECURSE ${HOME})

function(run)
  execute_process(COMMAND ${ARGV} OUTPUT_VARIABLE OUTPUT ERROR_VARIABLE OUTPUT COMMAND_ERROR_IS_FATAL ANY)
  set(OUTPUT "${OUTPUT}" PARENT_SCOPE)
endfunction()

run(${CMAKE_COMMAND} --install ${BUILD} --prefix ${HOME}/Tarvo)
run(${CMAKE_COMMAND} -G Ninja -S ${SOURCE}/Examples/PlugIn -B ${HOME}/Greet -DCMAKE_PREFIX_PATH=${HOME}/Tarvo
    -DCMAKE_CXX_COMPILER_LAUNCHER=${LAUNCHER})
run(${CMAKE_COMMAND} --build ${HOME}/Greet)

file(COPY ${BUILD}/Bin/RunProject DESTINATION ${HOME}/Greet)
file(WRITE ${HOME}/Greet.orp5 "project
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
foreach(LOCATION USER_OPTIONS MACHINE_OPTIONS DOCUMENTS REGISTRY TEMPORARY LOCKS)
  set(ENV{TARVO_${LOCATION}} ${HOME}/${LOCATION})
endforeach()
run(${HOME}/Greet/RunProject ${HOME}/Greet.orp5)
if(NOT OUTPUT MATCHES "Information: Hello, World")
  message(FATAL_ERROR "${OUTPUT}")
endif()
