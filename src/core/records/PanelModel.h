#pragma once

#include <QFlags>

// The three models of panel. The panel table stores them as NODETYPE; don't mix it up with the number that a panel
// reports about itself.
enum class PanelModel {
  V8 = 1,
  Drovanteer10Before06 = 2,  // firmware before V10-06
  Drovanteer10 = 4,
};
Q_DECLARE_FLAGS(PanelModelSet, PanelModel)
Q_DECLARE_OPERATORS_FOR_FLAGS(PanelModelSet)

namespace Models {
inline constexpr PanelModelSet V8{PanelModel::V8};
inline constexpr PanelModelSet Newest{PanelModel::Drovanteer10};
inline constexpr PanelModelSet Drovanteer10{PanelModel::Drovanteer10, PanelModel::Drovanteer10Before06};
inline constexpr PanelModelSet All{PanelModel::V8, PanelModel::Drovanteer10, PanelModel::Drovanteer10Before06};
}  // namespace Models

// Every stored number other than 0 and 2 counts as a V8 panel.
constexpr PanelModel modelOfNodeType(int nodeType) {
  return nodeType == 2 ? PanelModel::Drovanteer10 : nodeType == 0 ? PanelModel::Drovanteer10Before06 : PanelModel::V8;
}
