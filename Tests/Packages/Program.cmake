# The example plug-in, apart from the programs, which would load it.
block()
  set(CMAKE_RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/Examples/PlugIn)
  add_subdirectory(${CMAKE_SOURCE_DIR}/Examples/PlugIn ${CMAKE_BINARY_DIR}/Examples/PlugIn)
  add_dependencies(PackagesTests Greet)
endblock()

# A plug-in made without sanitizers does not go with a library that has them.
if(NOT TARVO_SANITIZER)
  add_test(NAME Installation COMMAND ${CMAKE_COMMAND} -DSOURCE=${CMAKE_SOURCE_DIR} -DBUILD=${CMAKE_BINARY_DIR}
                                     -DLAUNCHER=${CCACHE} -P ${CMAKE_CURRENT_SOURCE_DIR}/Packages/Installation.cmake)
endif()
