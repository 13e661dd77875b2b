include(CMakeFindDependencyMacro)
find_dependency(Qt6 COMPONENTS Core Widgets)
include(${CMAKE_CURRENT_LIST_DIR}/TarvoTargets.cmake)
include(${CMAKE_CURRENT_LIST_DIR}/PlugIn.cmake)
