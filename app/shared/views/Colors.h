#pragma once

#include "platform/ui/view/Theme.h"

/// The colours that several pages share, besides those of every control, which `ui::Theme` holds. A
/// colour that only one view has stands at that view.
namespace colors {

inline const QColor link = ui::rgb(0x3B97F5);        // texts that act as buttons, selected titles
inline const QColor button = ui::rgb(0x1985F3);      // titles of white buttons, switches, matches
inline const QColor previewBar = ui::rgb(0x4FB2FC);  // bars of the previews and the photo cleaner
inline const QColor toolBar = ui::rgb(0x0076FF);
inline const QColor success = ui::rgb(0x6DC666);
inline const QColor error = ui::rgb(0xFF391A);

inline const QColor caption = ui::rgb(0x74787C);    // texts below a picture, unselected titles
inline const QColor formText = ui::rgb(0x929AA9);   // texts around a form, facts of a file
inline const QColor detail = ui::rgb(0x9B9B9B);     // the second line of a file or setting
inline const QColor faint = ui::rgb(0xB7BFCB);      // empty pages, edges of forms
inline const QColor lightGrey = ui::rgb(0xAAAAAA);  // disabled and pressed titles, search results

inline const QColor hairline = ui::rgb(0xCBCBCB);
inline const QColor listLine = ui::rgb(0xBFBFBF);    // below the rows and titles of file lists
inline const QColor pressedRow = ui::rgb(0xDEE5EC);  // also the lines between settings
inline const QColor pressedTile = ui::rgb(0xD9D9D9);
inline const QColor gap = ui::rgb(0xEFEFF4);                 // between groups of rows
inline const QColor sectionTitle = ui::rgb(0xF1F1F5, 0.95);  // behind the title of a section
inline const QColor settingsPage = ui::rgb(0xF7F7F7);        // behind settings and sheets
inline const QColor formPage = ui::rgb(0xF1F3F6);
inline const QColor tip = ui::rgb(0xE3F6FF);  // bars above a list that lead to something
inline const QColor veil = ui::rgb(0, 0.5);   // behind white texts on pictures

}  // namespace colors
