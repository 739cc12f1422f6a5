#include "pages/smode/StemAnalysis.h"

#include "pages/smode/SegmentAudio.h"

namespace kv5::smode
{

template <class Result>
void StemAnalysis::analyse (Worker& worker, std::function<Result (const Worker::Job&)> find, Answer<Result> answer)
{
    worker.add ([this, find, answer, asked = sessionGeneration] (const Worker::Job& job)
                {
                    Result found {};

                    // Also while an exception is on its way to the worker, which logs it.
                    const juce::ScopeGuard post { [&]
                                                  { job.post ([this, answer, asked, found]
                                                              { answer (asked == sessionGeneration ? std::optional (found) : std::nullopt); }); } };
                    if (! job.shouldStop())
                        found = find (job);
                });
}

void StemAnalysis::findCuts (const SModeSegmentModel& model, Answer<CutsOfStems> answer)
{
    analyse<CutsOfStems> (segmentWorker, [stems = model.stems, sampleRate = sampleRateOf (model)] (const Worker::Job& job)
                          {
                              CutsOfStems found (stems.size());

                              for (size_t i = 0; i < stems.size() && ! job.shouldStop(); ++i)
                                  if (stems[i].audio->getNumSamples() > 0)
                                      found[i] = cutAtTransients (*stems[i].audio, sampleRate);

                              return found;
                          }, std::move (answer));
}

void StemAnalysis::findAudible (const SModeSegmentModel& model, const std::vector<int>& stemIndices, Answer<SegmentPlaces> answer)
{
    analyse<SegmentPlaces> (segmentWorker, [stems = model.stems, stemIndices] (const Worker::Job& job)
                            {
                                SegmentPlaces found;

                                for (const auto stemIndex : stemIndices)
                                {
                                    const auto& stem = stems[(size_t) stemIndex];

                                    for (size_t i = 0; i < stem.segments.size() && ! job.shouldStop(); ++i)
                                        if (isAudible (*stem.audio, framesInside (*stem.audio, stem.segments[i])))
                                            found.emplace_back (stemIndex, (int) i);
                                }

                                return found;
                            }, std::move (answer));
}

void StemAnalysis::findGrid (const SModeSegmentModel& model, int stemIndex, Answer<SongGrid> answer)
{
    analyse<SongGrid> (tempoWorker, [audio = model.getStem (stemIndex)->audio, sampleRate = sampleRateOf (model)] (const Worker::Job& job)
                       { return detectGrid (*audio, sampleRate, job.stopCheck()); }, std::move (answer));
}

void StemAnalysis::fitTapped (std::shared_ptr<const AttackMap> attacks, double bpm, Answer<double> answer)
{
    analyse<double> (tempoWorker, [attacks, bpm] (const Worker::Job&) { return attacks->fitTempo (bpm, AttackMap::handsReach); }, std::move (answer));
}

void StemAnalysis::forgetStems()
{
    ++sessionGeneration;
    tempoWorker.cancel();
}

} // namespace kv5::smode
