# Stands for any program, so it goes without sanitizers.
find_package(Qt6 REQUIRED COMPONENTS Widgets)
add_executable(ErrorBox ${CMAKE_CURRENT_SOURCE_DIR}/ErrorBox.cpp)
set_target_properties(ErrorBox PROPERTIES COMPILE_OPTIONS "" LINK_OPTIONS "")
target_link_libraries(ErrorBox PRIVATE Qt6::Widgets)
add_dependencies(BuiltInTests ErrorBox)
