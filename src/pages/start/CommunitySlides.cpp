#include "pages/start/CommunitySlides.h"
#include "community/Endpoints.h"
#include "community/HttpRequest.h"
#include "core/Json.h"
#include "core/SafeFiles.h"
#include "core/TaggedLog.h"
#include "core/WebLink.h"
#include "ui/ForeignImage.h"

namespace kv5
{

namespace
{
constexpr TaggedLog logLine { "[CommunityBanner] " };

constexpr int slidesTimeoutMs = 5000;
constexpr int pictureTimeoutMs = 3000;
constexpr size_t maxPictureBytes = 10 * 1024 * 1024;

CommunitySlide textSlide (const juce::String& title, const juce::String& subtitle, const juce::String& link)
{
    CommunitySlide slide;
    slide.title = title;
    slide.subtitle = subtitle;
    slide.actionUrl = link;
    return slide;
}

CommunitySlide textSlide (const juce::var& json)
{
    return textSlide (json["title"].toString(), json["subtitle"].toString(), json["actionUrl"].toString());
}

juce::String fetchText (const juce::String& address, const std::function<bool()>& shouldStop)
{
    try
    {
        const auto response = HttpRequest (address).withTimeout (slidesTimeoutMs).send (shouldStop);
        logLine (response.arrived() ? "Received " + juce::String (response.body.getSize()) + " bytes" : "Failed to create input stream");
        return response.text();
    }
    catch (const std::exception& error)
    {
        logLine ("Exception during fetch: " + juce::String::fromUTF8 (error.what()));
        return {};
    }
}

juce::Image fetchPicture (const juce::String& address, const std::function<bool()>& shouldStop)
{
    try
    {
        const auto response = HttpRequest (address).withTimeout (pictureTimeoutMs).withSizeLimit (maxPictureBytes).send (shouldStop);

        if (! response.arrived())
        {
            logLine ("Failed to create stream for image URL (network/SSL issue?)");
            return {};
        }

        const auto picture = decodeForeignImage (response.body);
        logLine (picture.isValid() ? "Image loaded: " + juce::String (picture.getWidth()) + "x" + juce::String (picture.getHeight())
                                   : "Image decode failed (invalid format?)");
        return picture;
    }
    catch (const std::exception& error)
    {
        logLine ("Exception loading image: " + juce::String::fromUTF8 (error.what()));
        return {};
    }
}
} // namespace

juce::Array<CommunitySlide> builtInSlides()
{
    return { textSlide ("KORVANE COMMUNITY", "Forums, FAQ, Tutorials & More - Click to explore!", Endpoints::communityPage()),
             textSlide ("JOIN THE FORUM", "Share tips, get help, show off your beats & request features", Endpoints::forumPage()),
             textSlide ("FAQ & TUTORIALS", "Learn how to get the most out of Korvane", Endpoints::tutorialsPage()),
             textSlide ("SUPPORT DEVELOPMENT", "Help us build new features - every donation counts!", Endpoints::donationPage()) };
}

juce::Array<CommunitySlide> fetchSlides (const juce::String& address, const std::function<bool()>& shouldStop)
{
    const auto text = fetchText (address, shouldStop);

    if (text.isEmpty())
    {
        logLine ("URL fetch failed, keeping current slides");
        return {};
    }

    const auto root = parseJson (text);

    if (root.isVoid())
    {
        logLine ("Failed to parse JSON from URL");
        return {};
    }

    const auto& elements = jsonElements (root.isArray() ? root : root["slides"]);

    if (elements.isEmpty())
    {
        logLine ("No slides found in server response");
        return {};
    }

    juce::Array<CommunitySlide> slides;

    for (const auto& json : elements)
    {
        auto slide = textSlide (json);
        slide.showText = json.getProperty ("showText", true);

        if (const auto pictureAddress = json["imageUrl"].toString(); pictureAddress.isNotEmpty())
            slide.image = fetchPicture (pictureAddress, shouldStop);

        logLine ("Added slide: " + slide.title);
        slides.add (slide);
    }

    logLine ("Loaded " + juce::String (slides.size()) + " slides from server");
    return slides;
}

std::optional<juce::Array<CommunitySlide>> readSlides (const juce::File& file)
{
    if (! file.existsAsFile())
    {
        logLine ("Slides file not found: " + file.getFullPathName());
        return {};
    }

    const auto root = parseJson (file);

    if (root.isVoid())
    {
        logLine ("Failed to parse JSON");
        return {};
    }

    juce::Array<CommunitySlide> slides;

    for (const auto& json : jsonElements (root))
    {
        auto slide = textSlide (json);

        if (const auto pictureName = json["image"].toString(); pictureName.isNotEmpty())
        {
            slide.imageFile = childNamed (file.getParentDirectory(), pictureName);
            slide.image = decodeForeignImage (slide.imageFile);
        }

        if (slide.image.isValid())
            logLine ("Loaded image: " + slide.imageFile.getFileName());

        slides.add (slide);
    }

    logLine ("Loaded " + juce::String (slides.size()) + " slides from JSON");
    return slides;
}

bool isPlainWebLink (const juce::String& address)
{
    return safeWebAddress (address).isNotEmpty() && ! address.containsAnyOf (" \t\r\n\"'`$\\");
}

} // namespace kv5
