# Tests also use classes of the plug-in directly. When it is loaded as by a host, that is the same module.
add_dependencies(DotNetFrameworkTests KQDotNetFrameWork)
target_link_directories(DotNetFrameworkTests PRIVATE ${CMAKE_RUNTIME_OUTPUT_DIRECTORY})
target_link_libraries(DotNetFrameworkTests PRIVATE PageTests -l:KQDotNetFrameWork.bpl)
