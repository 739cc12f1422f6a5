#include "editor/PreviewRenderer.h"

namespace kv4juce
{

static PreviewRenderer::Render render (const juce::AudioBuffer<float>& sample, double sampleRate, DynamicEffectsProcessor& chain)
{
    try
    {
        auto audio = std::make_shared<juce::AudioBuffer<float>> (sample);
        chain.renderWhole (*audio, sampleRate);
        return { audio, std::make_shared<PeakEnvelope> (*audio) };
    }
    catch (const std::bad_alloc&)
    {
        return {};
    }
}

void PreviewRenderer::request (BufferSource& source)
{
    waiting = &source;
    triggerAsyncUpdate();
}

void PreviewRenderer::handleAsyncUpdate()
{
    if (isRendering || waiting == nullptr)
        return;

    auto* source = std::exchange (waiting, nullptr);
    const std::shared_ptr<DynamicEffectsProcessor> chain = source->withChain ([] (auto& original) { return original.createCopy(); });
    isRendering = true;

    worker.add ([this, source, chain, sample = source->getBuffer(), sampleRate = source->getLoadedSampleRate()] (const kv5::Worker::Job& job)
                {
                    job.post ([this, source, sample, rendered = render (*sample, sampleRate, *chain)]
                              {
                                  isRendering = false;
                                  triggerAsyncUpdate();

                                  if (sample == source->getBuffer())
                                      onRendered (rendered);
                              });
                });
}

} // namespace kv4juce
