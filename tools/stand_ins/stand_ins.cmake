# Programs link before all is built: see stand_ins.py.

find_package(Python3 REQUIRED COMPONENTS Interpreter)

set(stand_ins_tool ${CMAKE_CURRENT_LIST_DIR}/stand_ins.py)
set(stand_ins_folder ${CMAKE_BINARY_DIR}/stand_ins)
set(stand_ins_headers ${CMAKE_SOURCE_DIR}/manager ${CMAKE_SOURCE_DIR}/tests/application)
# Definitions made from declarations: without access control, exception specifications and final classes.
set(stand_ins_compiler ${CMAKE_CXX_COMPILER} -std=c++20 -w -fpermissive -fno-access-control -fno-exceptions -Dfinal=
  -I${CMAKE_SOURCE_DIR}/manager -I${CMAKE_SOURCE_DIR}/tests)

set(libraries $<TARGET_FILE:hxl3_manager> $<TARGET_FILE:hxl3_application>)
add_custom_command(
  OUTPUT ${stand_ins_folder}/hxl3.o
  COMMAND ${Python3_EXECUTABLE} ${stand_ins_tool} make --output ${stand_ins_folder}/hxl3.o --nm ${CMAKE_NM}
    --headers ${stand_ins_headers} --callers ${libraries} --compiler ${stand_ins_compiler}
  DEPENDS ${libraries} ${stand_ins_tool} ${CMAKE_CURRENT_LIST_DIR}/stand_in.h
  COMMENT "Generating stand-ins for what isn't built yet"
  VERBATIM)
add_custom_target(hxl3_stand_ins DEPENDS ${stand_ins_folder}/hxl3.o)

add_custom_target(unbuilt
  COMMAND ${Python3_EXECUTABLE} ${stand_ins_tool} show ${stand_ins_folder}/hxl3.json
    $<TARGET_PROPERTY:unbuilt,RECORDS>
  DEPENDS hxl3_stand_ins
  COMMAND_EXPAND_LISTS VERBATIM)

# What only this program calls is found when it is linked.
function(add_stand_ins program)
  set(output ${stand_ins_folder}/${program}.o)
  add_custom_command(TARGET ${program} PRE_LINK
    COMMAND ${Python3_EXECUTABLE} ${stand_ins_tool} make --output ${output} --nm ${CMAKE_NM}
      --headers ${stand_ins_headers} --callers $<TARGET_OBJECTS:${program}>
      --libraries ${stand_ins_folder}/hxl3.o ${libraries} --compiler ${stand_ins_compiler}
    COMMAND_EXPAND_LISTS VERBATIM)
  add_dependencies(${program} hxl3_stand_ins)
  set_property(TARGET ${program} APPEND PROPERTY LINK_DEPENDS ${stand_ins_folder}/hxl3.o)
  target_link_options(${program} PRIVATE ${stand_ins_folder}/hxl3.o ${output})
  add_dependencies(unbuilt ${program})
  set_property(TARGET unbuilt APPEND PROPERTY RECORDS ${stand_ins_folder}/${program}.json)
endfunction()
