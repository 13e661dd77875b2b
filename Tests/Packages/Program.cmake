# The example plug-in, apart from the programs, which would load it.
block()
  set(CMAKE_RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/Examples/PlugIn)
  add_subdirectory(${CMAKE_SOURCE_DIR}/Examples/PlugIn ${CMAKE_BINARY_DIR}/Examples/PlugIn)
  add_dependencies(PackagesTests Greet)
endblock()
