# For every test program with pages or dialogs.
find_package(Qt6 REQUIRED COMPONENTS Test)
add_library(PageTests OBJECT ${CMAKE_CURRENT_SOURCE_DIR}/EveryPage.cpp)
target_link_libraries(PageTests PUBLIC KQForms Qt6::Test GTest::gmock)
target_include_directories(PageTests PRIVATE ${CMAKE_CURRENT_SOURCE_DIR})

target_link_libraries(FormsTests PRIVATE PageTests)
