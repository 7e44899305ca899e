/*
 * Wraps objects of an application in geometry that the fixture owns, and binds a dimension to the
 * geometry of its two ends. known() picks the class by the identified kind, updates the cache and
 * keeps the result. joined calls it for both ends and then loads the data of the dimension against
 * the two references.
 */
#pragma once

#include <gtest/gtest.h>

#include <memory>
#include <vector>

#include "application/application.h"
#include "model/dimension_data.h"
#include "model/evaluated_geometry.h"
#include "model/frustum.h"
#include "support/current_system.h"

// Dimensions of an application, between geometry that no graph knows.
class dimension_fixture : public testing::Test, protected current_system {
 protected:
  // What the manager knows of an object of the application.
  HXL3_geometry& known(std::unique_ptr<HXL3_geometry> made) {
    made->update_cache();
    // The vector holds pointers, so references handed out earlier stay valid when it grows.
    return *geometries.emplace_back(std::move(made));
  }
  HXL3_geometry& known(application::geometry* g) {
    const HXL3_g_node_type kind = HXL3_frustum::HXL3_g_identify(g);
    switch (kind) {
      case HXL3_g_node_type::ellipse: return known(std::make_unique<HXL3_ellipse>(g));
      case HXL3_g_node_type::parametric_curve: return known(std::make_unique<HXL3_parametric_curve>(g));
      case HXL3_g_node_type::sweep_surface: return known(std::make_unique<HXL3_sweep_surface>(g));
      case HXL3_g_node_type::parametric_surface: return known(std::make_unique<HXL3_para_surface>(g));
      default: return known(std::make_unique<HXL3_geometry>(g, kind));
    }
  }

  struct joined {
    // g1 and g2 are declared before data, which takes their addresses. Two ends on the same object
    // still get a geometry each.
    joined(dimension_fixture& test, application::dimension* d)
        : g1(test.known(d->first.on)), g2(test.known(d->second.on)), data(d, nullptr, nullptr, &g1, &g2) {
      data.reload_cache();
      data.update(g1, g2);
      data.store_position_code(g1, g2, true);
    }
    HXL3_geometry& g1;
    HXL3_geometry& g2;
    HXL3_dimension_data data;
  };

  application app;
  // Declared after app, so the geometries are destroyed before the application.
  std::vector<std::unique_ptr<HXL3_geometry>> geometries;
};
