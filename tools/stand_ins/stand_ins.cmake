# Lets programs link before all is built: see stand_ins.py.

find_package(Python3 REQUIRED COMPONENTS Interpreter)

set(stand_ins ${CMAKE_BINARY_DIR}/stand_ins)
set(stand_ins_tool ${Python3_EXECUTABLE} ${CMAKE_CURRENT_LIST_DIR}/stand_ins.py)

# Access, exception specifications and final classes must not stand in the way of a definition.
set(stand_ins_options --nm ${CMAKE_NM}
  --headers ${CMAKE_SOURCE_DIR}/manager ${CMAKE_SOURCE_DIR}/tests/application ${CMAKE_CURRENT_LIST_DIR}
  --compiler ${CMAKE_CXX_COMPILER} -std=c++20 -w -fpermissive -fno-access-control -fno-exceptions -Dfinal=
    -I${CMAKE_SOURCE_DIR}/manager -I${CMAKE_SOURCE_DIR}/tests)

set(stand_ins_libraries $<TARGET_FILE:hxl3_manager> $<TARGET_FILE:hxl3_application>)
add_custom_command(
  OUTPUT ${stand_ins}/hxl3.o ${stand_ins}/hxl3.json
  COMMAND ${stand_ins_tool} make --output ${stand_ins}/hxl3.o
    --callers ${stand_ins_libraries} ${stand_ins_options}
  DEPENDS ${stand_ins_libraries} ${CMAKE_CURRENT_LIST_DIR}/stand_ins.py ${CMAKE_CURRENT_LIST_DIR}/stand_in.h
  COMMENT "Generating stand-ins for what isn't built yet"
  VERBATIM)
add_custom_target(hxl3_stand_ins DEPENDS ${stand_ins}/hxl3.o)

add_custom_target(unbuilt
  COMMAND ${stand_ins_tool} show ${stand_ins}/hxl3.json $<TARGET_PROPERTY:unbuilt,RECORDS>
  COMMENT "Called, but not built yet:"
  COMMAND_EXPAND_LISTS VERBATIM)
add_dependencies(unbuilt hxl3_stand_ins)

# What only the program calls is found when it is linked.
function(add_stand_ins program)
  add_custom_command(TARGET ${program} PRE_LINK
    COMMAND ${stand_ins_tool} make --output ${stand_ins}/${program}.o
      --callers $<TARGET_OBJECTS:${program}>
      --library ${stand_ins}/hxl3.json ${stand_ins_options}
    COMMAND_EXPAND_LISTS VERBATIM)
  target_link_options(${program} PRIVATE ${stand_ins}/hxl3.o ${stand_ins}/${program}.o)
  set_property(TARGET ${program} APPEND PROPERTY LINK_DEPENDS ${stand_ins}/hxl3.o)
  add_dependencies(${program} hxl3_stand_ins)

  add_dependencies(unbuilt ${program})
  set_property(TARGET unbuilt APPEND PROPERTY RECORDS ${stand_ins}/${program}.json)
endfunction()
