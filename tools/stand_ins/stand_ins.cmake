# Lets programs link before all is built: see stand_ins.py.

find_package(Python3 REQUIRED COMPONENTS Interpreter)

set(stand_ins ${CMAKE_BINARY_DIR}/stand_ins)
set(stand_ins_tool ${Python3_EXECUTABLE} ${CMAKE_CURRENT_LIST_DIR}/stand_ins.py)

# Access, exception specifications and final classes must not stand in the way of a definition.
set(stand_ins_compiler ${CMAKE_CXX_COMPILER} -std=c++20 -w -fPIC -fpermissive -fno-access-control -fno-exceptions
  -Dfinal= -DHXL3_BUILD -I${CMAKE_SOURCE_DIR} -I${CMAKE_SOURCE_DIR}/manager -I${CMAKE_SOURCE_DIR}/tests)

# Where each library, and what is linked with it, has its headers.
set(headers_of_manager platform manager tests/application tools/stand_ins)
set(headers_of_hxl3 platform manager facade engine tools/stand_ins)

function(stand_ins_command result name)
  list(TRANSFORM headers_of_${name} PREPEND ${CMAKE_SOURCE_DIR}/)
  set(${result} --nm ${CMAKE_NM} --headers ${headers_of_${name}} --compiler ${stand_ins_compiler} PARENT_SCOPE)
endfunction()

# Of the manager.
stand_ins_command(options manager)
set(manager_libraries $<TARGET_FILE:hxl3_manager> $<TARGET_FILE:hxl3_application>)
add_custom_command(
  OUTPUT ${stand_ins}/manager.o ${stand_ins}/manager.json
  COMMAND ${stand_ins_tool} make --output ${stand_ins}/manager.o --callers ${manager_libraries} ${options}
  DEPENDS ${manager_libraries} ${CMAKE_CURRENT_LIST_DIR}/stand_ins.py ${CMAKE_CURRENT_LIST_DIR}/stand_in.h
  COMMENT "Generating stand-ins for what isn't built yet"
  VERBATIM)
add_custom_target(manager_stand_ins DEPENDS ${stand_ins}/manager.o)

# Of the library for hosts, which has its own inside.
if(HXL3_ENGINE)
  stand_ins_command(options hxl3)
  add_custom_command(TARGET hxl3 PRE_LINK
    COMMAND ${stand_ins_tool} make --output ${stand_ins}/hxl3.o
      --callers $<TARGET_OBJECTS:hxl3> $<TARGET_FILE:hxl3_manager> ${options}
    COMMAND_EXPAND_LISTS VERBATIM)
  target_link_options(hxl3 PRIVATE ${stand_ins}/hxl3.o)
  set(library_record ${stand_ins}/hxl3.json)
endif()

add_custom_target(unbuilt
  COMMAND ${stand_ins_tool} show ${stand_ins}/manager.json ${library_record}
    $<TARGET_PROPERTY:unbuilt,RECORDS>
  COMMENT "Called, but not built yet:"
  COMMAND_EXPAND_LISTS VERBATIM)
add_dependencies(unbuilt manager_stand_ins)

# What only the program calls is found when it is linked.
function(add_stand_ins program library)
  stand_ins_command(options ${library})
  add_custom_command(TARGET ${program} PRE_LINK
    COMMAND ${stand_ins_tool} make --output ${stand_ins}/${program}.o
      --callers $<TARGET_OBJECTS:${program}> --library ${stand_ins}/${library}.json ${options}
    COMMAND_EXPAND_LISTS VERBATIM)
  target_link_options(${program} PRIVATE ${stand_ins}/${program}.o)
  if(library STREQUAL manager)
    target_link_options(${program} PRIVATE ${stand_ins}/manager.o)
    set_property(TARGET ${program} APPEND PROPERTY LINK_DEPENDS ${stand_ins}/manager.o)
    add_dependencies(${program} manager_stand_ins)
  endif()

  add_dependencies(unbuilt ${program})
  set_property(TARGET unbuilt APPEND PROPERTY RECORDS ${stand_ins}/${program}.json)
endfunction()
