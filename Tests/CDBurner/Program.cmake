add_dependencies(CDBurnerTests KQCDBurner)
target_link_libraries(CDBurnerTests PRIVATE PageTests)
target_sources(CDBurnerTests PRIVATE ${CMAKE_SOURCE_DIR}/Src/PlugIns/CDBurner/DiscTexts.cpp)
