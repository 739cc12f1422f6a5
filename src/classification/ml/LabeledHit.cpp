#include "classification/ml/LabeledHit.h"

#include "core/Json.h"

namespace kv5::ml
{

namespace
{
struct ShapeField
{
    const char* key;
    float SpectralFingerprint::*member;
    float weight; ///< In distances; each band weighs 1.
};

constexpr ShapeField shapeFields[] {
    { "transientStrength", &SpectralFingerprint::transientStrength, 0.5f },
    { "spectralCentroid", &SpectralFingerprint::spectralCentroid, 0.3f },
    { "attackTimeMs", &SpectralFingerprint::attackTimeMs, 0.8f },
    { "crestFactor", &SpectralFingerprint::crestFactor, 0.7f },
    { "zeroCrossingRate", &SpectralFingerprint::zeroCrossingRate, 0.6f },
    { "decayFactor", &SpectralFingerprint::decayFactor, 0.5f },
    { "temporalCentroid", &SpectralFingerprint::temporalCentroid, 0.4f },
};
} // namespace

float SpectralFingerprint::distanceTo (const SpectralFingerprint& other) const noexcept
{
    float sum = 0.0f;

    for (size_t band = 0; band < bandEnergies.size(); ++band)
        sum += juce::square (bandEnergies[band] - other.bandEnergies[band]);

    for (const auto& field : shapeFields)
        sum += field.weight * juce::square (this->*field.member - other.*field.member);

    return std::isfinite (sum) ? std::sqrt (sum) : std::numeric_limits<float>::max();
}

juce::var SpectralFingerprint::toJson() const
{
    juce::Array<juce::var> bands;

    for (const auto energy : bandEnergies)
        bands.add (energy);

    const auto json = jsonObject ({ { "bandEnergies", bands } });

    for (const auto& field : shapeFields)
        json.getDynamicObject()->setProperty (field.key, this->*field.member);

    return json;
}

SpectralFingerprint SpectralFingerprint::fromJson (const juce::var& json)
{
    SpectralFingerprint fingerprint;
    const auto& bands = jsonElements (json["bandEnergies"]);

    for (size_t band = 0; band < fingerprint.bandEnergies.size(); ++band)
        fingerprint.bandEnergies[band] = bands[(int) band];

    for (const auto& field : shapeFields)
        fingerprint.*field.member = json[field.key];

    return fingerprint;
}

juce::var LabeledHit::toJson() const
{
    return jsonObject ({ { "id", id },
                         { "fingerprint", fingerprint.toJson() },
                         { "userTags", (int) userTags },
                         { "timeSeconds", timeSeconds },
                         { "strength", strength },
                         { "sourceFile", sourceFile },
                         { "labeledAt", labeledAt } });
}

LabeledHit LabeledHit::fromJson (const juce::var& json)
{
    return { json["id"].toString(),
             SpectralFingerprint::fromJson (json["fingerprint"]),
             (HitTags) (int) json["userTags"],
             json["timeSeconds"],
             json["strength"],
             json["sourceFile"].toString(),
             json["labeledAt"] };
}

} // namespace kv5::ml
