# A plug-in made of the sources and pictures (Images) of the current folder and of those in it; what builds below it
# generate lies deeper. It stands beside the programs, whose hosts load it there. What follows its name are further
# libraries that it links.
add_custom_target(PlugIns)
function(tarvo_plug_in NAME)
  file(GLOB SOURCES CONFIGURE_DEPENDS *.cpp */*.cpp)
  add_library(${NAME} MODULE ${SOURCES})
  set_target_properties(${NAME} PROPERTIES PREFIX "" SUFFIX .bpl
                        LIBRARY_OUTPUT_DIRECTORY "${CMAKE_RUNTIME_OUTPUT_DIRECTORY}")
  target_link_libraries(${NAME} PRIVATE Tarvo.Core ${ARGN})
  add_dependencies(PlugIns ${NAME})
  file(GLOB IMAGES CONFIGURE_DEPENDS Images/*)
  if(IMAGES)
    qt_add_resources(${NAME} ${NAME}Images PREFIX /Images BASE Images FILES ${IMAGES})
  endif()
endfunction()
