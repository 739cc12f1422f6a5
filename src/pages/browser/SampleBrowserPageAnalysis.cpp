#include "pages/browser/SampleBrowserPage.h"
#include "pages/browser/EqDividerComponent.h"

namespace kv5
{

void SampleBrowserPage::createFrequencyChart()
{
    eqDivider_ = std::make_unique<EqDividerComponent>();
    addAndMakeVisible (*eqDivider_);
}

void SampleBrowserPage::stopAnalysis()
{
    eqProcessor_.cancel();
}

void SampleBrowserPage::startProgressiveEqDividerLoading() {}
void SampleBrowserPage::resumeAnalysis() {}
void SampleBrowserPage::refillChartFromCache() {}
void SampleBrowserPage::loadAnalysisCacheFromDisk() {}
void SampleBrowserPage::logMLStatus() {}

} // namespace kv5
