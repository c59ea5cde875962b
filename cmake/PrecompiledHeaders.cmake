# Precompiled headers that all folders share: one for each dialect (portable, qt), and the same with
# GoogleTest for its tests. They hold no header of ours, so no edit makes them stale.
set(portable_headers
    <algorithm> <array> <atomic> <chrono> <cmath> <cstdint> <cstring> <deque> <filesystem>
    <functional> <map> <memory> <mutex> <optional> <set> <span> <string> <string_view>
    <unordered_map> <unordered_set> <utility> <variant> <vector>)
set(qt_headers ${portable_headers}
    <QByteArray> <QColor> <QDateTime> <QFont> <QHash> <QImage> <QList> <QMap> <QMarginsF> <QPainter>
    <QPainterPath> <QRectF> <QSet> <QString> <QStringList> <QTextLayout> <QTransform> <QVariant>)

# What a target needs to read them. Qt's are visible without linking Qt Gui.
add_library(pch_portable_flags INTERFACE)
add_library(pch_qt_flags INTERFACE)
target_include_directories(pch_qt_flags SYSTEM INTERFACE
    $<TARGET_PROPERTY:Qt6::Gui,INTERFACE_INCLUDE_DIRECTORIES>)
target_compile_definitions(pch_qt_flags INTERFACE
    $<TARGET_PROPERTY:Qt6::Gui,INTERFACE_COMPILE_DEFINITIONS>)

file(CONFIGURE OUTPUT pch.cpp CONTENT "")
foreach(dialect portable qt)
  foreach(name pch_${dialect} pch_${dialect}_tests)
    add_library(${name} OBJECT EXCLUDE_FROM_ALL ${CMAKE_BINARY_DIR}/pch.cpp)
    target_link_libraries(${name} PRIVATE pch_${dialect}_flags)
    target_precompile_headers(${name} PRIVATE ${${dialect}_headers})
  endforeach()
  target_link_libraries(pch_${dialect}_tests PRIVATE GTest::gmock)
  target_precompile_headers(pch_${dialect}_tests PRIVATE <gtest/gtest.h> <gmock/gmock.h>)
endforeach()

# zelvar_precompile(TARGET [TESTS]): compiles the target with the headers of ZELVAR_DIALECT.
function(zelvar_precompile target)
  set(source pch_${ZELVAR_DIALECT})
  if(ARGV1 STREQUAL TESTS)
    set(source ${source}_tests)
    target_link_libraries(${target} PRIVATE GTest::gmock)
  endif()
  target_link_libraries(${target} PRIVATE pch_${ZELVAR_DIALECT}_flags)
  target_precompile_headers(${target} REUSE_FROM ${source})
endfunction()
