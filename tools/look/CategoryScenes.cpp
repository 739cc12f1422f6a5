#include "Scene.h"
#include "classification/dialogs/AddCategoryDialog.h"
#include "classification/dialogs/CategoryEditorDialog.h"

using namespace kv5;

static void fillStore()
{
    CustomCategoryManager::getInstance().replaceAll ({
        { "KICK - 808 SUB", 20.0f, 62.5f, juce::Colour (0xffff3380), "KB", 50, true, DrumCategory::Kick, {} },
        { "TOM - FLOOR", 100.0f, 500.0f, juce::Colour (0xffffff2a), "TM", 50, true, DrumCategory::Tom, {} },
        { "Woodblock", 812.345f, 1987.65f, juce::Colour (0xff20b2aa), "W", 100, true, DrumCategory::Perc, {} },
        { "HIHAT - SIZZLE", 3000.0f, 16000.0f, juce::Colour (0xff9370db), "HH", 100, true, DrumCategory::HiHat, {} },
    });
}

static void shootCategoryEditor (Stage& stage)
{
    fillStore();
    CategoryEditorDialog editor (CustomCategoryManager::getInstance());
    stage.shoot (editor, "category-editor");
}

static void shootAddCategoryTabs (Stage& stage)
{
    fillStore();
    AddCategoryDialog dialog;
    dialog.setRecentlyUsed ({ "KICK - 808 SUB", "Woodblock", "A name that is no longer stored" });
    dialog.keyPressed (juce::KeyPress (juce::KeyPress::downKey));
    stage.shoot (dialog, "category-add-quick");

    dialog.switchTab (AddCategoryDialog::Tab::Custom);
    stage.shoot (dialog, "category-add-custom");

    dialog.switchTab (AddCategoryDialog::Tab::Saved);
    dialog.onSavedParentClicked (0);
    dialog.onSavedParentClicked (1);
    dialog.keyPressed (juce::KeyPress (juce::KeyPress::downKey));
    stage.shoot (dialog, "category-add-saved");
}

static const Scene categoryEditor ("category-editor", shootCategoryEditor);
static const Scene addCategory ("category-add", shootAddCategoryTabs);
