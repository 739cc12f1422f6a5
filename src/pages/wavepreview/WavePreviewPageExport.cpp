#include "pages/wavepreview/WavePreviewPage.h"
#include "processing/SelectionFile.h"

namespace kv5
{

/** The search that follows an edit may not have ended, or never have run for a file that isn't shown. */
static void updateLoops (SlicePlan& plan, const PreviewAudio& audio)
{
    while (plan.needsFit())
        plan.setFit (plan.findFit());

    if (plan.needsLoops())
        plan.setLoops (findLoops (audio, plan.getGrid(), plan.getSelection()));
}

/** For a batch that came to nothing. */
static void discardExports (const std::vector<BatchExportItem>& items)
{
    for (const auto& item : items)
        SelectionFile::discard (item.exportedFile);
}

bool WavePreviewPage::canExport() const
{
    return ! isExporting() && countWaitingFiles() == 0 && (batchMode_ || audio_ != nullptr);
}

void WavePreviewPage::startExport()
{
    if (! canExport() || reloadReplacedFiles())
        return;

    player_.stop();
    followPlayback();
    cancelLoopSearch();

    if (batchMode_)
        exportBatch();
    else if (shown().isUnedited() && ! shown().plan.needsLoops())
        handOver (shown().file);
    else
        exportShownFile();
}

void WavePreviewPage::setExportStatus (const juce::String& text)
{
    exportStatus_ = text;
    refresh();
}

void WavePreviewPage::exportFailed (const juce::File& source)
{
    setExportStatus ({});
    showWarning ("Export Failed", "The selection of " + source.getFileName() + " could not be written to "
                                      + juce::File::getSpecialLocation (juce::File::tempDirectory).getFullPathName() + ". Is the disk full?");
}

//==============================================================================
void WavePreviewPage::exportShownFile()
{
    setExportStatus ("Rendering...");

    exporter_.replace ([this, audio = audio_, original = shown()] (const Worker::Job& job)
                       {
                           auto state = original;
                           updateLoops (state.plan, *audio);
                           auto file = state.file;

                           if (! state.isUnedited())
                           {
                               const auto item = renderer_.exportSelection (*audio, state, job.stopCheck());

                               if (! item)
                                   return job.post ([this, file] { exportFailed (file); });

                               file = item->exportedFile;
                           }

                           job.post ([this, file, plan = state.plan]
                                     {
                                         shown().plan = plan;
                                         handOver (file);
                                     });
                       });
}

void WavePreviewPage::handOver (const juce::File& file)
{
    logLine ("Exporting " + file.getFullPathName());
    setExportStatus ({});

    // The receiver scales the slice points to the speed, but takes the grid as it is.
    exportedGrid_ = shown().plan.getExportedGrid (getSpeed());

    if (onExportSelection)
        onExportSelection (file);

    exportedGrid_.reset();
}

//==============================================================================
void WavePreviewPage::exportBatch()
{
    setExportStatus ("Rendering...");

    exporter_.replace ([this, states = states_] (const Worker::Job& job)
                       {
                           std::vector<BatchExportItem> items;
                           juce::StringArray unreadable;

                           for (size_t i = 0; i < states.size() && ! job.shouldStop(); ++i)
                           {
                               job.post ([this, i] { setExportStatus ("Rendering file " + juce::String (i + 1) + " of " + juce::String (states_.size()) + "..."); });

                               auto state = states[i];
                               const auto audio = state.status == BatchState::Status::analysed ? PreviewAudio::load (state.file, job.stopCheck()) : nullptr;

                               if (audio == nullptr)
                               {
                                   unreadable.add (state.file.getFileName());
                                   continue;
                               }

                               updateLoops (state.plan, *audio);
                               const auto item = renderer_.exportSelection (*audio, state, job.stopCheck());

                               if (! item)
                               {
                                   job.post ([this, file = state.file] { exportFailed (file); });
                                   return discardExports (items);
                               }

                               items.push_back (*item);
                           }

                           if (job.shouldStop())
                               return discardExports (items);

                           job.post ([this, items, unreadable] { handOverBatch (items, unreadable); });
                       });
}

void WavePreviewPage::handOverBatch (const std::vector<BatchExportItem>& items, const juce::StringArray& unreadable)
{
    logLine ("Exporting a batch of " + countOf (items.size(), "file"));
    setExportStatus ({});

    if (! unreadable.isEmpty())
        showWarning (items.empty() ? "Nothing to Process" : "Files Left Out", "Could not open " + unreadable.joinIntoString (", "));

    if (! items.empty() && onBatchExport)
        onBatchExport (items);
}

} // namespace kv5
